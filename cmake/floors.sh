#!/bin/bash
# floors.sh "FLOOR;..." "PEER;...": no floor includes a header of a later one, no peer one of another peer, and no rule
# that of a window. Run in the root of the sources.
set -u
IFS=';' read -ra floors <<<"$1"
IFS=';' read -ra peers <<<"$2"
bad=0
join() { local IFS='|'; echo "$*"; }
for ((i = 0; i < ${#floors[@]} - 1; i++)); do
    [ -d "${floors[i]}" ] || continue
    below=$(join "${floors[@]:0:i+1}")
    above=$(join "${floors[@]:i+1}")
    inner=()
    for floor in "${floors[@]}"; do
        [[ $floor == "${floors[i]}"/* ]] && inner+=(--exclude-dir="${floor##*/}")
    done
    grep -rnE --include='*.cpp' --include='*.h' "${inner[@]}" "^ *#include \"($above)/" "${floors[i]}" |
        grep -vE "#include \"($below)/" && bad=1
done
for peer in "${peers[@]}"; do
    [ -d "$peer" ] || continue
    grep -rnE --include='*.cpp' --include='*.h' "^ *#include \"($(join "${peers[@]}"))/" "$peer" |
        grep -v "#include \"$peer/" && bad=1
done
grep -sHnE '^ *#include "([a-z]+/windows|sales/(totals|selling))/' {*/rules,sales/core}/*.{h,cpp} | grep . && bad=1
[ $bad = 0 ] || echo "These includes reach upwards, sideways or from a rule to a window; see cmake/floors.cmake."
exit $bad

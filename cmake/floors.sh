#!/bin/bash
# floors.sh FLOOR...: no floor includes a header of a later one. Run in the root of the sources.
set -u
floors=("$@")
bad=0
join() { local IFS='|'; echo "$*"; }
for ((i = 0; i < $# - 1; i++)); do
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
[ $bad = 0 ] || echo "A floor uses one that stands above it; for their order see cmake/floors.cmake."
exit $bad

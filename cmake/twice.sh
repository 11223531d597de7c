#!/bin/sh
# twice.sh NM FOLDER: no two libraries define the same name. Linux would quietly take one for both, Windows each its own.
twice=$("$1" -D --defined-only "$2"/libVLM*.so "$2"/libQuorvisRuntime.so | awk '$2 ~ /^[TDB]$/ { print $3 }' | sort |
    uniq -d | c++filt | grep -vE '^(http|serial|fiscal)::') # these parts are taken in by several
[ -z "$twice" ] || { printf 'Defined in two libraries:\n%s\n' "$twice" && exit 1; }

#!/bin/bash
# format.sh [check]: puts all sources in shape, or only tells which are not. Run in the root of the sources.
how=(-i)
[ "${1:-}" != check ] || how=(--dry-run --Werror)
find . \( -path './build*' -o -path './.*' \) -prune -o \( -name '*.cpp' -o -name '*.h' \) -print0 |
    xargs -0 -n 40 -P "$(nproc)" clang-format-19 "${how[@]}"

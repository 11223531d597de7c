#!/usr/bin/env python3
"""formats.py FOLDER TARGET: writes the print formats that ship, from the templates of a folder.

FOLDER/formats.txt tells one format after another: its name, its template, the words that hold for it, and its texts.
In a template "[word]" before a line keeps it only for formats with that word, "[!word]" only for the others; "@part"
takes in FOLDER/parts/part.txt, and "$name" a text of the format.
"""
import pathlib
import re
import shlex
import sys


def lines(folder, file, words):
    for line in (folder / file).read_text().splitlines():
        while match := re.match(r"\s*\[(!?)(\w+)\]\s?", line):
            if (match[2] in words) == bool(match[1]):
                break
            line = line[match.end():]
        else:
            if line.startswith("@"):
                yield from lines(folder, f"parts/{line[1:].strip()}.txt", words)
            else:
                yield line


def main(folder, target):
    folder, target = pathlib.Path(folder), pathlib.Path(target)
    target.mkdir(parents=True, exist_ok=True)
    for row in (folder / "formats.txt").read_text().split("\n\n"):
        parts = shlex.split(row, comments=True)
        if not parts:
            continue
        name, template, *rest = parts
        texts = dict(one.split("=", 1) for one in rest if "=" in one)
        words = {one for one in rest if "=" not in one}
        body = "\n".join(lines(folder, f"{template}.txt", words))
        for key in sorted(texts, key=len, reverse=True):
            body = body.replace(f"${key}", texts[key])
        if left := re.search(r"\$[a-z]\w*", body):
            sys.exit(f"{name}: {left[0]} is not told")
        (target / f"{name}.rpt").write_text(re.sub(r"\n{3,}", "\n\n", body).strip() + "\n")


main(*sys.argv[1:])

#!/usr/bin/env python3
"""formats.py FOLDER TARGET: writes the print formats that ship, from the templates of a folder.

FOLDER/formats.txt tells one format after another: its name, its template, the words that hold for it, and its texts;
the lines after its first stand further in. "nombre" is the format's name for those who choose it, "titulo" on paper.
In a template "[word]" before a line keeps it only for formats with that word, "[!word]" only for the others; "$name" is
a text of the format; "@part name=text" takes in FOLDER/parts/part.txt with further texts. In place of an object's upper
edge "+" means below the object before it, "=" beside it; "skip 3" leaves that much room before the next "+".
FOLDER/lists/*.txt tells the lists, which need no template of their own: see list_formats.py.
"""
import pathlib
import re
import shlex
import sys

sys.dont_write_bytecode = True
from list_formats import lists_in


def texts_in(words):
    return dict(one.split("=", 1) for one in words if "=" in one)


def filled(line, texts):
    for _ in range(2):  # a text may name another one
        line = re.sub(r"\$([a-z]+)", lambda name: texts.get(name[1], name[0]), line)
    return line


def read(file):
    if not file.exists():
        sys.exit(f"{file}: there is no such template")
    return file.read_text(encoding="utf-8")


def lines(folder, template, words, texts):
    for line in template.splitlines():
        while match := re.match(r"\s*\[(!?)(\w+)\]\s?", line):
            if (match[2] in words) == bool(match[1]):
                break
            line = line[match.end():]
        else:
            if line.startswith("@"):
                part, *more = shlex.split(filled(line[1:], texts))
                yield from lines(folder, read(folder / f"parts/{part}.txt"), words, texts | texts_in(more))
            else:
                yield filled(line, texts)


def placed(all_lines):
    top = bottom = 0
    for line in all_lines:
        if line.startswith("band"):
            top = bottom = 0
        elif line.startswith("skip"):
            bottom += float(line.split()[1])
            continue
        elif match := re.match(r"(\s+[a-z]+\s+\S+\s+)(\S+)(\s+\S+\s+(\S+).*)", line):
            top = bottom if match[2] == "+" else top if match[2] == "=" else float(match[2])
            bottom = top + float(match[4])
            line = f"{match[1]}{top:g}{match[3]}"
        yield line


def write(target, name, all_lines):
    body = "\n".join(placed(all_lines))
    if left := re.search(r"\$[a-z]\w*", body):
        sys.exit(f"{name}: the text {left[0][1:]} is missing")
    first, rest = re.sub(r"\n{3,}", "\n\n", body).strip().split("\n", 1)
    # The word "closed" and the last line let the program notice a copy that was cut off.
    (target / f"{name}.rpt").write_text(f"{first} closed\n{rest}\nend\n", encoding="utf-8")


def main(folder, target):
    folder, target = pathlib.Path(folder), pathlib.Path(target)
    target.mkdir(parents=True, exist_ok=True)
    for old in target.glob("*.rpt"):  # one that was taken out must not ship
        old.unlink()
    for row in re.split(r"\n(?=\S)", read(folder / "formats.txt")):
        try:
            parts = shlex.split(row, comments=True)
        except ValueError:
            sys.exit(f"{row.split()[0]}: a text has no closing quote")
        if not parts:
            continue
        name, template, *rest = parts
        texts = {"nombre": "$titulo"} | texts_in(rest)
        write(target, name, lines(folder, read(folder / f"{template}.txt"), set(rest), texts))
    common = {}
    lists_in(read(folder / "lists/common.txt"), common)
    for file in sorted(folder.glob("lists/*.txt")):
        for name, template in lists_in(read(file), dict(common)):
            write(target, name, lines(folder, template, set(), {}))


main(*sys.argv[1:])

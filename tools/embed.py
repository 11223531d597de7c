#!/usr/bin/env python3
"""embed.py TARGET.cpp ICONS SOURCES NAME=FILE...: writes the files that the program carries inside as one C++ source.

Of the icons only those are taken whose name stands in quotes somewhere in the sources, or as icon=NAME in a text.
"""
import pathlib
import re
import sys


def literal(data):
    return "".join(chr(b) if 32 <= b < 127 and b not in b'"\\?' else f"\\{b:03o}" for b in data)


def found(sources, pattern):
    words = set()
    for folder in (p for p in sources.iterdir() if p.is_dir() and not p.name.startswith((".", "build"))):
        for file in folder.rglob("*.cpp"):
            if file.parent.name != "tests":
                words.update(re.findall(pattern, file.read_bytes()))
    return words


def icons_in_use(icons, sources, texts):
    words = {word for text in texts for word in re.findall(rb"\bicon=([a-z0-9-]+)", text)}
    words |= found(sources, rb'"([a-z][a-z0-9-]*)"')
    for word in sorted(words):
        file = icons / f"{word.decode()}.svg"
        if file.exists():
            yield f"icon/{word.decode()}", b"".join(re.findall(rb"<(?!svg|!)[a-z][^>]*/>", file.read_bytes()))


def main(target, icons, sources, *files):
    contents = {name: pathlib.Path(file).read_bytes() for name, file in (f.split("=", 1) for f in files)}
    texts = [data for name, data in contents.items() if "/" not in name]
    sources = pathlib.Path(sources)
    contents.update(icons_in_use(pathlib.Path(icons), sources, texts))
    lines = [f'    {{"{name}", {{"{literal(data)}", {len(data)}}}}},\n' for name, data in sorted(contents.items())]
    text = ('#include "runtime/host/resource.h"\n\n#include <algorithm>\n#include <iterator>\n\nnamespace host {\n\n'
            "static const struct { std::string_view name, data; } all[] = {\n" + "".join(lines) + "};\n\n"
            "std::string_view resource(std::string_view name) {\n"
            "    auto at = std::lower_bound(std::begin(all), std::end(all), name,\n"
            "                               [](auto& one, std::string_view n) { return one.name < n; });\n"
            "    return at != std::end(all) && at->name == name ? at->data : std::string_view();\n}\n\n}  // namespace host\n")
    target = pathlib.Path(target)
    if not target.exists() or target.read_text() != text:
        target.write_text(text)


main(*sys.argv[1:])

"""Makes the template of a list from its entry in formats/lists/*.txt. All lists share one layout, which is here.

    let NAME text                  "$NAME" stands for the text; those of common.txt hold in every file
    list FILE TYPE "Title"         begins an entry; then any of: landscape, summary, nototal
      ask     SelecFechas()        the windows that it opens; leaving one ends the run. Alone, where the filter opens one
      range   Del {FechaDesde}...  the line under the title, which tells what was asked
      filter  CONDITION            several must all hold
      order   +PRE:FIELD, ...
      group   KEY "heading"        with totals; the order begins with its key. right="text" stands at the right of the
                                   heading, total="text" names the totals; sheet: a page for each, whose heading stands
                                   under the title; plain: no heading
      text    "Title" WIDTH "{PRE:FIELD}"    a column, in millimetres; * takes the rest. Properties of the format may
                                             follow, such as right for a whole number
      kind    "Title" WIDTH PRE:TIPTRAN      the kind of a document in words
      amount  "Title" WIDTH FORMULA          sum: has totals; blank: 0 is not shown; total=FORMULA: the groups' own
      units   "Title" WIDTH FORMULA          the same in the company's picture of quantities
      rows    CONDITION            only then a row is printed; it counts in the totals all the same
      under   "text" CONDITION     a small line under a row
      band ...                     from here to the end of the entry, lines of a template as they are

With "summary" the last group is printed as one row, and its own rows are not. A backslash continues a line.
"""
import re
import shlex

GAP, INSET, ROW = 2, 2, 5.3


def quoted(text):
    return '"' + text.replace('"', '\\"') + '"'


def options_in(words):
    return dict((word.split("=", 1) + [True])[:2] for word in words)


def properties(options):
    return " ".join(name if value is True else f"{name}={quoted(value)}" for name, value in options.items())


class Column:
    def __init__(self, kind, words):
        self.kind, (self.title, self.width, self.value) = kind, words[:3]
        self.options = options_in(words[3:])
        self.sum, self.blank, self.total = (self.options.pop(name, None) for name in ("sum", "blank", "total"))
        self.right = kind in ("amount", "units")
        self.left = 0

    def box(self, top, height):
        return f"{self.left:g} {top:g} {self.width:g} {height:g}"

    def cell(self, value, top, height, look):
        look = f"{look} {properties(self.options)}"
        if self.kind == "kind":
            return f"@kind de={value} numero= caja={quoted(self.box(top, height))} letra={quoted(look + ' shrink')}"
        if self.kind == "amount":
            value, look = "=" + value, f"{look} right picture=n-21.2{'b' if self.blank else ''}"
        elif self.kind == "units":
            shown = f"FORMAT({value}, PAR:MASKDECCANT)"
            value, look = "=" + (f"IF(({value}) = 0, '', {shown})" if self.blank else shown), f"{look} right shrink"
        return f"  text {self.box(top, height)} {quoted(value)} {look}"

    def total_formula(self, of_group):
        return self.total if self.total and of_group else f"SUM({self.value})" if self.sum else None


class List:
    def __init__(self, entry):
        head, *lines = entry
        _, self.name, self.type, self.title, *self.flags = shlex.split(head)
        self.width = 255.4 if "landscape" in self.flags else 191.9
        self.said, self.groups, self.columns, self.under, self.more = {}, [], [], [], []
        for at, line in enumerate(lines):
            word, _, rest = line.strip().partition(" ")
            if word == "band":
                self.more = [one[2:] for one in lines[at:]]
                break
            if word == "group":
                key, heading, *options = shlex.split(rest)
                self.groups.append({"key": key, "heading": heading} | options_in(options))
            elif word == "under":
                self.under.append(shlex.split(rest))
            elif word in ("text", "kind", "amount", "units"):
                if len(words := shlex.split(rest)) < 3:
                    raise SystemExit(f"{self.name}: a column needs a title, a width and a value: {line.strip()}")
                self.columns.append(Column(word, words))
            elif word in ("ask", "range", "filter", "order", "rows"):
                self.said.setdefault(word, []).append(rest.strip())
            else:
                raise SystemExit(f"{self.name}: unknown word: {line.strip()}")
        order = re.findall(r"\w+:\w+", str(self.said.get("order")))
        for key in (group["key"] for group in self.groups):
            if re.fullmatch(r"\w+:\w+", key) and key not in order:
                raise SystemExit(f"{self.name}: its rows are grouped by {key}, which its order must name")
        self.sheets = bool(self.groups and "sheet" in self.groups[0])
        self.arrange()

    def arrange(self):
        fixed = sum(float(column.width) for column in self.columns if column.width != "*")
        rest = self.width - 2 * INSET - GAP * (len(self.columns) - 1) - fixed
        stretched = sum(column.width == "*" for column in self.columns)
        if rest < 25 * stretched:
            raise SystemExit(f"{self.name}: the columns are too wide for the sheet")
        left = INSET
        for column in self.columns:
            column.left, column.width = left, round(rest / stretched if column.width == "*" else float(column.width), 1)
            left = round(left + column.width + GAP, 1)

    def settings(self):
        yield from ("report 1", f"type   {self.type}", f"title  {quoted(self.title)}")
        yield f"page   letter {'landscape ' * ('landscape' in self.flags)}margin=12"
        for word, setting, joint in (("order", "order ", ", "), ("filter", "filter", " and "), ("ask", "start ", " & ")):
            if any(self.said.get(word, [])):
                yield f"{setting} {quoted(joint.join(self.said[word]))}"
        if "ask" in self.said:
            yield "cancel \"Cancelo = 'Si'\""
        yield from ("", "@look", "style  lista   size=8.2 middle", "")
        for number, group in enumerate(self.groups, 1):
            yield f"group  grupo{number} {quoted(group['key'])} {'document' if 'sheet' in group else 'repeat'}"

    def heading(self):
        text = self.width - 22
        yield f"  image {self.width - 17:g} 0 17 17 \"{{PAR:RUTALOGOEMPRE}}\""
        yield (f"  text 0 0 {text:g} 4.5 \"{{PAR:NOMBRE}}{{IF(PAR:NUMFISCAL <> '', '  ·  ' & CLIP(PAR:IDFISCAL) & ' ' & "
               "PAR:NUMFISCAL, '')}\" size=8.5 medium color=marca shrink")
        yield f"  text 0 4.6 {text:g} 8.5 {quoted(self.title)} size=17 semibold shrink"
        yield f"  text 0 13.4 {text:g} 4.6 {quoted('  ·  '.join(self.said.get('range', ['Al {TODAY()}'])))} style=menor shrink"
        yield f"  line 0 20 {self.width:g} 0 color=marca width=0.45"

    def titles(self):
        top = 0
        if self.sheets:
            top = 36
            yield from ("", f"band page-header {top + 8.5:g} name=Títulos", *self.heading())
            yield f"  text 0 23 {self.width:g} 6 {quoted(self.groups[0]['heading'])} size=11.5 semibold shrink"
            yield f"  text 0 29 {self.width:g} 4.5 {quoted(self.groups[0].get('right', ''))} style=menor"
        else:
            yield from ("", "band report-header 23 name=Membrete", *self.heading(), "", "band page-header 8.5 name=Títulos")
        yield f"  box 0 {top} {self.width:g} 7.2 fill=fondo radius=1"
        for column in self.columns:
            yield f"  text {column.box(top, 7.2)} {quoted(column.title)} style=rotulo middle shrink{' right' * column.right}"

    def group_header(self, number, group):
        first = number == 1 + self.sheets
        height, look = (8, "size=9.5 semibold color=marca") if first else (6.5, "size=8.5 semibold")
        share = 0.6 if "right" in group else 1
        inner = self.width - 2 * INSET
        heading = quoted(group["heading"] + "{IF(AGAIN, ' (continúa)', '')}")
        yield from ("", f"band group-header grupo{number} {height:g}")
        yield f"  text {INSET} {height - 6:g} {inner * share:.1f} 5.6 {heading} {look} middle"
        if "right" in group:
            box = f"{INSET + inner * share:.1f} {height - 6:g} {inner * (1 - share):.1f} 5.6"
            yield f"  text {box} {quoted(group['right'])} style=lista color=gris right shrink"
        if first:
            yield f"  line 0 {height - 0.2:g} {self.width:g} 0 color=marca width=0.25"

    def row(self, band, summed):
        yield from ("", band)
        for column in self.columns:
            yield column.cell(summed and column.total_formula(True) or column.value, 0.1, ROW - 0.2, "style=lista")
        if not self.under:
            yield f"  line 0 {ROW - 0.05:g} {self.width:g} 0 color=raya width=0.15"

    def details(self):
        shown = " and ".join(self.said.get("rows", []))
        yield from self.row(f"band detail {ROW:g}" + (f" if={quoted(shown)}" if shown else ""), False)
        for text, condition in self.under:
            left = self.columns[1].left
            yield from ("", f"band detail 4.2 if={quoted(f'{shown} and {condition}' if shown else condition)}")
            yield f"  text {left:g} 0 {self.width - INSET - left:g} 3.8 {quoted(text)} size=7.2 color=gris grow"
        if self.under:
            yield from ("", "band detail 0.2" + (f" if={quoted(shown)}" if shown else ""))
            yield f"  line 0 0.1 {self.width:g} 0 color=raya width=0.15"

    def totals(self, label, top, height, look, of_group):
        summed = [column for column in self.columns if column.total_formula(of_group)]
        room = (summed[0].left - GAP if summed else self.width - INSET) - INSET
        yield f"  text {INSET} {top:g} {room:g} {height:g} {quoted(label)} {look} shrink"
        for column in summed:
            yield column.cell(column.total_formula(of_group), top, height, look)

    def final_totals(self, band, label, of_group):
        yield from ("", f"{band} 12", f"  box 0 3 {self.width:g} 8.5 fill=marca radius=1")
        yield from self.totals(label, 3, 8.5, "style=lista size=8.8 semibold color=#FFFFFF", of_group)

    def template(self):
        groups = list(enumerate(self.groups, 1))
        summary = groups.pop() if "summary" in self.flags else None
        amounts = any(column.total_formula(True) for column in self.columns)
        counted = "{COUNT()} registro{IF(COUNT() = 1, '', 's')}"
        yield from self.settings()
        yield from self.titles()
        for number, group in groups:
            if "sheet" not in group and "plain" not in group:
                yield from self.group_header(number, group)
        yield from self.row(f"band group-footer grupo{summary[0]} {ROW:g}", True) if summary else self.details()
        for number, group in reversed(groups):
            label = group.get("total", "Total " + group["heading"] if amounts else counted)
            if "sheet" in group:
                yield from self.final_totals(f"band group-footer grupo{number}", label, True)
            else:
                yield from ("", f"band group-footer grupo{number} 7")
                yield from self.totals(label, 0.3, 5.6, "style=lista " + ("semibold" if amounts else "color=gris"), True)
        if not self.sheets and "nototal" not in self.flags:
            sums = any(column.sum for column in self.columns)
            yield from self.final_totals("band report-footer", "Total general" if sums else "Total: " + counted, False)
        yield from ("", *self.more, "", "band page-footer 7", f"  line 0 2 {self.width:g} 0 color=raya width=0.2")
        yield f"  text 0 3 {self.width - 45:g} 4 {quoted('{PAR:NOMBRE}  ·  ' + self.title)} size=7 color=gris"
        yield f"  text {self.width - 45:g} 3 45 4 \"Página {{PAGE}} de {{PAGES}}\" size=7 color=gris right"


def lists_in(text, texts):
    """The name and the template of each entry. What "let" tells is added to `texts`."""
    entries = []
    for line in re.sub(r"\\\n\s*", "", text).splitlines():
        line = re.sub(r"\$([a-z]+)", lambda name: texts.get(name[1], name[0]), line)
        if line.startswith("let "):
            _, name, texts[name] = line.split(None, 2)
        elif line.startswith("list "):
            entries.append([line])
        elif line.strip() and not line.lstrip().startswith("#"):
            entries[-1].append(line)
    return [(one.name, "\n".join(one.template())) for one in map(List, entries)]

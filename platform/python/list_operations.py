"""Writes what these headers say of the interfaces for scripts: a row for each of them, and for its operations.

Comments may end with what values mean: `//   x, y   a place`. Those before `#pragma once` hold for all headers.
"""
import json
import re
import sys

UNANSWERED = {"get_Application", "get_Parent"}  # by any object

COMMENT = r"((?:^ *//[^\n]*\n)*)"
INTERFACE = re.compile(COMMENT + r"^class (VekIA\w+) : [^\n]*{\n(.*?)^};", re.M | re.S)
OPERATION = re.compile(COMMENT + r"^  virtual HRESULT (\w+)\(([^)]*)\) = 0;", re.M)


def read_comment(text):
    """The sentences, and the meaning of each value by its name."""
    sentences, meanings, names = [], {}, []
    for line in re.findall(r"//(.*)", text):
        value = re.match(r"   (\w+(?:, \w+)*)  +(.+)", line)
        if value:
            names = value[1].split(", ")
            meanings.update(dict.fromkeys(names, value[2]))
        elif line.startswith("    "):
            meanings.update({name: f"{meanings[name]} {line.strip()}" for name in names})
        else:
            sentences.append(line.strip())
    return " ".join(sentences).strip(), meanings


def write_row(kind, *parts):
    print(f"{kind}({', '.join(parts)})")


headers = [open(path, encoding="utf-8").read() for path in sys.argv[1:]]
usual = {}
for header in headers:
    usual.update(read_comment(header.split("#pragma once")[0])[1])
for comment, interface, body in (found for header in headers for found in INTERFACE.findall(header)):
    write_row("INTERFACE", interface, json.dumps(read_comment(comment)[0]))
    for said, operation, values in OPERATION.findall(body):
        sentences, own = read_comment(said)
        meanings = {**usual, **own}
        names = re.findall(r"(\w+)(?:,|$)", values)
        rows = [f"{{{json.dumps(name)}, {json.dumps(meanings.get(name, ''))}}}" for name in names]
        if operation not in UNANSWERED:
            write_row("OPERATION", interface, operation, json.dumps(sentences), *rows)

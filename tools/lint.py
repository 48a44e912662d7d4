#!/usr/bin/env python3
"""Checks what the compiler does not: tools/lint.py BUILD_FOLDER

- a closure or braced temporary inside a `co_await` expression: g++ 12 destroys it twice, so it gets a name before
- rooms keep to the libraries that are theirs: MuPDF's and Qt's headers are visible everywhere
- the code is formatted, and no line of markup is longer than a reader can follow
- a `Text` says what format its words have: unasked, it takes those of a hostile file for markup and loads its pictures
- clang-tidy finds no fault (a file is looked at again only when it or what it includes has changed)
"""

import hashlib
import json
import os
import re
import shlex
import subprocess
import sys
from concurrent.futures import ThreadPoolExecutor
from pathlib import Path

CORE = {"QtCore", "QtQml", "QtQmlIntegration"}
VIEW = CORE | {"QtGui", "QtQuick"}
MARKUP_WIDTH = 140
QT_MODULES = {
    "framework": CORE,
    "geometry": CORE,
    "services": CORE,
    "drawing": CORE | {"QtGui"},
    "engine": CORE,
    "document": CORE,
    "pdf": CORE,
    "platform": CORE | {"QtGui", "QtWidgets", "QtPrintSupport", "QtDBus", "QtNetwork", "QtMultimedia"},
    "context": CORE,
    "reporting": CORE | {"QtNetwork"},
    "presentation": CORE,
    "toolkit": VIEW,
    "viewer": VIEW,
    "radial": VIEW,
    "views": VIEW,
}


def withoutCommentsAndTexts(code):
    """The same text with comments and string contents blanked, so that positions stay."""
    blank = lambda match: re.sub(r"[^\n]", " ", match.group(0))
    return re.sub(r'//[^\n]*|/\*.*?\*/|R"(\w*)\(.*?\)\1"|"(?:\\.|[^"\\\n])*"|\'(?:\\.|[^\'\\\n])+\'', blank, code, flags=re.S)


def opensBlock(code, brace):
    """In formatted code a block's brace follows a space, a braced value's follows its type, `=`, `return`, `(` or `,`."""
    return code[brace - 1].isspace() and not re.search(r"(?:[=(,]|\breturn|\bco_return)\s*$", code[:brace])


def closingOf(code, opening):
    depth = 0
    for position in range(opening, len(code)):
        depth += (code[position] in "([{") - (code[position] in ")]}")
        if depth == 0:
            return position
    return len(code)


def expressionAround(code, position):
    """The statement in which a co_await stands; of an `if`, `for` or `while` only the head."""
    start, depth = position, 0
    while start > 0 and not (depth == 0 and code[start - 1] == ";"):
        character = code[start - 1]
        if character == "{" and depth == 0 and opensBlock(code, start - 1):
            break
        if character == "}" and depth == 0 and not re.match(r"\s*[,)}.\]]", code[start:]):
            break
        depth = max(0, depth + (character in ")]}") - (character in "([{"))
        start -= 1
    while head := re.match(r"\s*(?:\}\s*)?(?:else\s+)?(?:if|for|while|switch)\s*(?:constexpr\s*)?\(", code[start:]):
        closing = closingOf(code, start + head.end() - 1)
        if position < closing:
            return code[start:closing]
        start = closing + 1
    end, depth = position, 0
    while end < len(code) and not (depth <= 0 and code[end] == ";"):
        depth += (code[end] in "([{") - (code[end] in ")]}")
        end += 1
    return code[start:end]


CLOSURE = re.compile(r"(?:^|[^\w\)\]\s])\s*\[[^\[\]]*\]\s*(?:\(|\{|mutable\b|<)")
BRACED_TEMPORARY = re.compile(r"(?:[(,=]|\breturn|\bco_await|\bco_return)\s*(?:[\w:]+(?:<[^;{}]*>)?)?\s*\{")


def coroutineTraps(path, code):
    if "co_await" not in code:
        return
    code = withoutCommentsAndTexts(code)
    for match in re.finditer(r"(?<!operator )\bco_await\b", code):
        expression = expressionAround(code, match.start())
        if CLOSURE.search(expression) or BRACED_TEMPORARY.search(expression):
            line = code.count("\n", 0, match.start()) + 1
            yield f"{path}:{line}: give the closure or braced temporary beside this co_await a name on the line before"


def qtModules():
    headers = subprocess.run(["qmake6", "-query", "QT_INSTALL_HEADERS"], capture_output=True, text=True).stdout.strip()
    return {header.name: module.name for module in Path(headers).glob("Qt*") if module.is_dir() for header in module.iterdir()}


def foreignIncludes(path, code, modules):
    parts = Path(path).parts
    if parts[0] != "src" or parts[1] == "app":
        return
    room = parts[1]
    for number, line in enumerate(code.splitlines(), 1):
        include = re.match(r'#include [<"]([^>"]+)', line)
        if not include:
            continue
        header = include.group(1)
        if header.startswith("mupdf/") and not (room == "engine" and (path.endswith(".cpp") or "inner" in parts)):
            yield f"{path}:{number}: only the inside of the engine sees MuPDF"
        module = header.split("/")[0] if "/" in header else modules.get(header)
        if module and module.startswith("Qt") and module not in QT_MODULES.get(room, CORE):
            yield f"{path}:{number}: {header} belongs to {module}, which room '{room}' does not use"


def longLines(path):
    for number, line in enumerate(Path(path).read_text().splitlines(), 1):
        if len(line) > MARKUP_WIDTH:
            yield f"{path}:{number}: longer than {MARKUP_WIDTH} characters: give the item a block, or a repeated one a component"


def guessedFormats(path):
    markup = Path(path).read_text()
    code = withoutCommentsAndTexts(markup)
    for match in re.finditer(r"\bText \{", code):
        item = markup[match.end():closingOf(code, match.end() - 1)]
        if not re.search(r'\btextFormat:|\btext: "[^"]*"\s*[\n;}]', item):
            yield f"{path}:{code.count(chr(10), 0, match.start()) + 1}: say `textFormat: Text.PlainText`"


def badFormat(paths):
    run = subprocess.run(["clang-format-19", "--dry-run", "-Werror", *paths], capture_output=True, text=True)
    return sorted({line.split(":")[0] + ": run clang-format-19 -i on it" for line in run.stderr.splitlines() if "error:" in line})


PRECOMPILED = re.compile(r"-Xclang -include(-pch)? -Xclang \S+ ")


def tidy(entry, folder):
    """Looks at one file, unless it looked the same the last time it was found clean. Precompiled headers are left out:
    with them, nobody would see that the file lacks an include."""
    command = shlex.split(PRECOMPILED.sub("", entry["command"]))
    command = command[next(i for i, a in enumerate(command) if "clang++" in a):command.index("-o")]
    code = subprocess.run([*command, "-E", "-P", entry["file"]], cwd=entry["directory"], capture_output=True).stdout
    rules = Path(".clang-tidy").read_bytes()
    name = os.path.relpath(entry["file"])
    stamp = folder / hashlib.sha256(rules + name.encode() + code).hexdigest()
    if stamp.exists():
        return ""
    run = subprocess.run(["clang-tidy-19", "--quiet", entry["file"], "--", *command[1:]], capture_output=True, text=True)
    if run.returncode == 0:
        stamp.touch()
        return ""
    return run.stdout


def ownFiles(*patterns):
    """Of src, tests and benchmarks, also those that are not committed yet."""
    patterns = [f"{folder}/{pattern}" for folder in ("src", "tests", "benchmarks") for pattern in patterns]
    listing = ["git", "ls-files", "--cached", "--others", "--exclude-standard", *patterns]
    run = subprocess.run(listing, stdout=subprocess.PIPE, text=True)
    if not run.stdout:
        sys.exit("Lint: git does not tell which files there are, so none was looked at.")
    return [path for path in run.stdout.splitlines() if Path(path).exists()]


def main():
    build = Path(sys.argv[1])
    files = ownFiles("*.h", "*.cpp")
    modules = qtModules()
    findings = []
    for path in files:
        code = Path(path).read_text()
        findings += coroutineTraps(path, code)
        findings += foreignIncludes(path, code, modules)
    for path in ownFiles("*.qml"):
        findings += longLines(path)
        findings += guessedFormats(path)
    findings += badFormat(files)

    stamps = Path(os.environ.get("TIDY_STAMPS", build / "tidy")) # work trees can share them
    stamps.mkdir(exist_ok=True)
    here = os.getcwd()
    entries = [e for e in json.loads((build / "compile_commands.json").read_text())
               if e["file"].startswith(here + "/src/") and "_autogen" not in e["file"]]
    with ThreadPoolExecutor(int(os.environ.get("JOBS", os.cpu_count()))) as pool:
        findings += filter(None, pool.map(lambda entry: tidy(entry, stamps), entries))

    print("\n".join(findings) or "Lint: nothing found.")
    sys.exit(bool(findings))


main()

#!/usr/bin/env python3
"""tools/lint.py BUILD_FOLDER: finds problems that the compiler does not report.

- lambdas and braced temporaries in `co_await` expressions, because g++ 12 destroys them twice
- MuPDF and Qt headers that a module may not include
- unformatted code, and long lines in QML files
- `Text` items without a `textFormat`, because they would interpret text from a malicious file as HTML and load images
- warnings of clang-tidy; unchanged files are skipped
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
    """Replaces comments and strings with spaces, so that all positions stay the same."""
    blank = lambda match: re.sub(r"[^\n]", " ", match.group(0))
    return re.sub(r'//[^\n]*|/\*.*?\*/|R"(\w*)\(.*?\)\1"|"(?:\\.|[^"\\\n])*"|\'(?:\\.|[^\'\\\n])+\'', blank, code, flags=re.S)


def opensBlock(code, brace):
    """Whether the brace begins a block, not a braced initializer. Expects formatted code."""
    return code[brace - 1].isspace() and not re.search(r"(?:[=(,]|\breturn|\bco_return)\s*$", code[:brace])


def closingOf(code, opening):
    depth = 0
    for position in range(opening, len(code)):
        depth += (code[position] in "([{") - (code[position] in ")]}")
        if depth == 0:
            return position
    return len(code)


def expressionAround(code, position):
    """Returns the statement that contains a co_await. For `if`, `for`, `while` and `switch`, only returns the condition."""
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
            yield f"{path}:{line}: assign the lambda or braced temporary in this co_await expression to a variable first"


def qtModules():
    headers = subprocess.run(["qmake6", "-query", "QT_INSTALL_HEADERS"], capture_output=True, text=True).stdout.strip()
    return {header.name: module.name for module in Path(headers).glob("Qt*") if module.is_dir() for header in module.iterdir()}


def foreignIncludes(path, code, modules):
    parts = Path(path).parts
    if parts[0] != "src" or parts[1] == "app":
        return
    name = parts[1]
    for number, line in enumerate(code.splitlines(), 1):
        include = re.match(r'#include [<"]([^>"]+)', line)
        if not include:
            continue
        header = include.group(1)
        if header.startswith("mupdf/") and not (name == "engine" and (path.endswith(".cpp") or "inner" in parts)):
            yield f"{path}:{number}: only .cpp files and inner/ of engine may include MuPDF"
        module = header.split("/")[0] if "/" in header else modules.get(header)
        if module and module.startswith("Qt") and module not in QT_MODULES.get(name, CORE):
            yield f"{path}:{number}: {name} may not use {module} ({header})"


def longLines(path):
    for number, line in enumerate(Path(path).read_text().splitlines(), 1):
        if len(line) > MARKUP_WIDTH:
            yield f"{path}:{number}: longer than {MARKUP_WIDTH} characters: use several lines, or a component for repeated items"


def guessedFormats(path):
    markup = Path(path).read_text()
    code = withoutCommentsAndTexts(markup)
    for match in re.finditer(r"\bText \{", code):
        item = markup[match.end():closingOf(code, match.end() - 1)]
        if not re.search(r'\btextFormat:|\btext: "[^"]*"\s*[\n;}]', item):
            yield f"{path}:{code.count(chr(10), 0, match.start()) + 1}: set a `textFormat`, usually Text.PlainText"


def badFormat(paths):
    run = subprocess.run(["clang-format-19", "--dry-run", "-Werror", *paths], capture_output=True, text=True)
    return sorted({line.split(":")[0] + ": not formatted, run clang-format-19 -i" for line in run.stderr.splitlines() if "error:" in line})


PRECOMPILED = re.compile(r"-Xclang -include(-pch)? -Xclang \S+ ")


def tidy(entry, folder):
    """Runs clang-tidy on a file, unless its preprocessed code has passed before. Does not use precompiled headers,
    because they would hide missing includes."""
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
    """Returns matching files in src, tests and benchmarks, including uncommitted ones."""
    patterns = [f"{folder}/{pattern}" for folder in ("src", "tests", "benchmarks") for pattern in patterns]
    listing = ["git", "ls-files", "--cached", "--others", "--exclude-standard", *patterns]
    run = subprocess.run(listing, stdout=subprocess.PIPE, text=True)
    if not run.stdout:
        sys.exit("Lint: git found no files to check.")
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

    print("\n".join(findings) or "Lint: no problems found.")
    sys.exit(bool(findings))


main()

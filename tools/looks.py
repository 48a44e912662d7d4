#!/usr/bin/env python3
"""tools/looks.py BUILD_FOLDER: lists the views of which no test has saved screenshots."""

import re
import sys
from pathlib import Path

screenshots = Path(sys.argv[1]) / "look"
views = [path for path in Path("src/views").rglob("*.qml") if re.search(r"required property \w+ viewModel\b", path.read_text())]
missing = [str(path) for path in sorted(views) if not all((screenshots / f"{path.stem}-{theme}.png").exists() for theme in ("light", "dark"))]
if missing:
    sys.exit("No test calls takePictures() for these views, or for a view that contains them:\n" + "\n".join(missing))

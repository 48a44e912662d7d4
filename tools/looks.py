#!/usr/bin/env python3
"""Names the views that no test has taken pictures of: tools/looks.py BUILD_FOLDER"""

import re
import sys
from pathlib import Path

pictures = Path(sys.argv[1]) / "look"
views = [path for path in Path("src/views").rglob("*.qml") if re.search(r"required property \w+ viewModel\b", path.read_text())]
missing = [str(path) for path in sorted(views) if not all((pictures / f"{path.stem}-{theme}.png").exists() for theme in ("light", "dark"))]
if missing:
    sys.exit("No test calls takePictures() for these views, or for one around them:\n" + "\n".join(missing))

"""Makes what the venue serves and what is too big to be kept: python3 venue/content FOLDER

Every other module here has a function make(folder); it makes only what is missing or older than the module.
"""
import importlib
import pathlib
import sys

here = pathlib.Path(__file__).resolve().parent
folder = pathlib.Path(sys.argv[1]).resolve()
folder.mkdir(parents=True, exist_ok=True)
for path in sorted(here.glob("[a-z]*.py")):
    module = importlib.import_module(path.stem)
    if hasattr(module, "make"):
        module.make(folder)

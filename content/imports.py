"""Lets scripts import those of the content: "import sample.day" runs sample/day.py, and "import sample" runs sample/__init__.py.

The client runs this before any other script. Those below Assets/Package/scripts are found once "import stores" has opened them.
"""

import atexit
import gc
import marshal
import os
import sys
from importlib._bootstrap_external import SourceLoader  # importlib.abc has it too, and takes 25 ms to import
from importlib.machinery import ModuleSpec
from importlib.util import MAGIC_NUMBER, source_hash
from io import IOBase

from Ambrix.AssetBundles import AssetSystem
from Engine import Application, Resources, TextAsset

PACKAGED = "Assets/Package/scripts/"
COMPILED = Application.get_persistentDataPath() + "/Ambrix/compiled/"


class ContentScripts(SourceLoader):
    def find_spec(self, name, path, target=None):
        file = self.find(name)
        if file:
            # A package has no folder on the disk where others could look for its scripts.
            spec = ModuleSpec(name, self, origin="content/" + file, is_package=file.endswith("/__init__.py"))
            spec.has_location = True
            return spec

    def get_filename(self, name):
        return "content/" + self.find(name)

    def get_data(self, path):
        path = path[len("content/") :]
        if not path.startswith(PACKAGED):
            return Resources.Load(path, TextAsset).bytes
        script = AssetSystem.LoadAssetSync(path, TextAsset)
        try:
            if not script.IsOk:
                raise OSError(f"{path} cannot be read")
            return script.AssetObject.bytes
        finally:
            script.Release()  # or it stays unread when it is imported again

    def source_to_code(self, data, path):
        """What a script is compiled to is kept beside a sum of its text and one of itself, for as long as both fit."""
        file = COMPILED + path.replace("/", ".") + "c"
        text = MAGIC_NUMBER + source_hash(data)
        try:
            with open(file, "rb") as kept:
                known, whole, code = kept.read(len(text)), kept.read(8), kept.read()
            if known == text and whole == source_hash(code):
                return marshal.loads(code)
        except OSError:
            pass  # It is the first time.
        made = super().source_to_code(data, path)
        code = marshal.dumps(made)
        unfinished = f"{file}.{os.getpid()}"
        try:
            os.makedirs(COMPILED, exist_ok=True)
            with open(unfinished, "wb") as kept:
                kept.write(text + source_hash(code) + code)
            os.replace(unfinished, file)
        except OSError:  # The next start compiles it again.
            if os.path.exists(unfinished):
                os.remove(unfinished)
        return made

    def find(self, name):
        path = name.replace(".", "/")
        for file in (path + ".py", path + "/__init__.py"):
            if Resources.Load(file, TextAsset):
                return file
            if AssetSystem.CheckAssetPathIsValid(PACKAGED + file):
                return PACKAGED + file


sys.meta_path.append(ContentScripts())


@atexit.register
def finish_files():
    """
    Writes out what scripts have left in files that they never close. The interpreter itself does so only for objects that nobody holds
    at its end, and the client holds what it calls.
    """
    for thing in gc.get_objects():
        if issubclass(type(thing), IOBase):
            try:
                thing.flush()
            except (OSError, ValueError):
                pass  # It is closed, or its disk is full.

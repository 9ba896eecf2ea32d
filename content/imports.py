"""Lets scripts import the scripts of the content: "import sample.day" runs sample/day.py, and "import sample" runs
sample/__init__.py.

The client runs this script before any other. Scripts below Assets/Package/scripts can be imported after "import stores".
"""

import atexit
import gc
import marshal
import os
import sys
from importlib._bootstrap_external import SourceLoader  # importlib.abc has SourceLoader, too, but takes 25 ms to import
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
            # A package has no directory on the disk in which Python could search for its modules.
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
            script.Release()  # Otherwise a changed script would not be read again.

    def source_to_code(self, data, path):
        """Compiles a script. The code is cached in a file, with hashes of the script and of the code that show whether the file
        is valid."""
        file = COMPILED + path.replace("/", ".") + "c"
        source_key = MAGIC_NUMBER + source_hash(data)
        try:
            with open(file, "rb") as stream:
                stored_key, code_hash, code = stream.read(len(source_key)), stream.read(8), stream.read()
            if stored_key == source_key and code_hash == source_hash(code):
                return marshal.loads(code)
        except OSError:
            pass  # The script has not been compiled yet.
        compiled = super().source_to_code(data, path)
        code = marshal.dumps(compiled)
        temporary = f"{file}.{os.getpid()}"
        try:
            os.makedirs(COMPILED, exist_ok=True)
            with open(temporary, "wb") as stream:
                stream.write(source_key + source_hash(code) + code)
            os.replace(temporary, file)
        except OSError:  # The next start compiles the script again.
            if os.path.exists(temporary):
                os.remove(temporary)
        return compiled

    def find(self, name):
        path = name.replace(".", "/")
        for file in (path + ".py", path + "/__init__.py"):
            if Resources.Load(file, TextAsset):
                return file
            if AssetSystem.CheckAssetPathIsValid(PACKAGED + file):
                return PACKAGED + file


sys.meta_path.append(ContentScripts())


@atexit.register
def flush_files():
    """Writes the buffers of files that scripts never closed. Python itself does so only for objects without references, and the
    client keeps references to scripts."""
    for value in gc.get_objects():
        if issubclass(type(value), IOBase):
            try:
                value.flush()
            except (OSError, ValueError):
                pass  # The file is closed or its disk is full.

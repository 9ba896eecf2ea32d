"""Lets scripts import those of the content: "import sample.day" runs sample/day.py, and "import sample" runs sample/__init__.py.

The client runs this before any other script. Those below Assets/Package/scripts are found once "import stores" has opened them.
"""

import sys
from importlib.abc import SourceLoader
from importlib.machinery import ModuleSpec

from Ambrix.AssetBundles import AssetSystem
from Engine import Resources, TextAsset

PACKAGED = "Assets/Package/scripts/"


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
        content = script.AssetObject.bytes
        script.Release()
        return content

    def find(self, name):
        path = name.replace(".", "/")
        for file in (path + ".py", path + "/__init__.py"):
            if Resources.Load(file, TextAsset):
                return file
            if AssetSystem.CheckAssetPathIsValid(PACKAGED + file):
                return PACKAGED + file


sys.meta_path.append(ContentScripts())

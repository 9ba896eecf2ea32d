"""Makes the packages of the distribution importable for scripts, but no other modules in the same directories."""

import sys
from importlib import import_module
from importlib.machinery import ModuleSpec, PathFinder

# Native submodules of packages, which scripts import under separate names.
PARTS = {"_cmsgpack": "msgpack._cmsgpack", "_cbson": "bson._cbson"}
PACKAGES = ("msgpack", "bson", "ujson")


class Finder:
    def __init__(self, folders):
        self.folders = folders

    def find_spec(self, name, path=None, target=None):
        if name in PARTS:
            return ModuleSpec(name, self)
        if name in PACKAGES:
            return PathFinder.find_spec(name, self.folders)
        return None

    def create_module(self, spec):
        return import_module(PARTS[spec.name])

    def exec_module(self, module):
        pass

    def has(self, name):
        """Returns whether a module could be imported, without importing it."""
        package, _, part = PARTS.get(name, name).partition(".")
        spec = PathFinder.find_spec(package, self.folders)
        return spec is not None and (not part or PathFinder.find_spec(part, spec.submodule_search_locations) is not None)


def install(folders):
    """Makes the modules importable and returns the names of those that are missing."""
    finder = Finder(folders)
    sys.meta_path.append(finder)
    return [name for name in (*PARTS, "ujson") if not finder.has(name)]

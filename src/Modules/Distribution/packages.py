"""Lets scripts import what the distribution packages for its interpreter, and nothing else of its folders."""

import sys
from importlib import import_module
from importlib.machinery import ModuleSpec, PathFinder

# Native parts of packages that the scripts know by names of their own.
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
        """Whether a module could be imported, without doing so."""
        package, _, part = PARTS.get(name, name).partition(".")
        spec = PathFinder.find_spec(package, self.folders)
        return spec is not None and (not part or PathFinder.find_spec(part, spec.submodule_search_locations) is not None)


def install(folders):
    """Makes the modules importable; the names of those that are not there."""
    finder = Finder(folders)
    sys.meta_path.append(finder)
    return [name for name in (*PARTS, "ujson") if not finder.has(name)]

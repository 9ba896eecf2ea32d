"""The first script that the client runs. Whatever the game does begins here.

This one opens the assets that come with the client and starts a sample: content/Assets/Package/scripts/sample.py. Change either of
them and start ./play again, or run a script of your own in place of this one: ./play --boot FILE.

The client's classes are imported from modules that are named like their namespaces, and have the same members as in C#. A value
that belongs to a class itself is a pair of functions: Time.timeScale is Time.get_timeScale() and Time.set_timeScale(2).
dir(Engine) lists the classes, dir(Camera) what a camera has. Vectors and rotations come from vosk_math.
"""

import sys
from importlib.abc import SourceLoader
from importlib.util import spec_from_loader

from Ambrix.AssetBundles import AssetPathHelper, AssetSystem, PackedFile, PatchHelper, PatchManager, PatchManifest, ReadOnlyFile
from Engine import TextAsset


def open_stores():
    """Assets lie packed in bundles, and bundles in stores. The manifest says which bundle an asset is in and what it needs."""
    patches = PatchManager.get_Instance()
    with open(AssetPathHelper.MakeStreamingLoadPath(PatchHelper.ManifestName), encoding="utf-8") as manifest:
        patches._localPatchManifest = PatchManifest.Deserialize(manifest.read())
    patches._BuildInVFS = ReadOnlyFile(AssetPathHelper.VFS_INFO)
    # Bundles that the client was shipped without are kept here once vosk_dlc.py has fetched them.
    patches.CheckSandboxDirectory()
    patches._VFS = PackedFile(AssetPathHelper.MakePersistentLoadPath(AssetPathHelper.VFS_INFO))


class AssetScripts(SourceLoader):
    """Finds what scripts import: "import sample" runs content/Assets/Package/scripts/sample.py."""

    def find_spec(self, name, path, target=None):
        if AssetSystem.CheckAssetPathIsValid(f"Assets/Package/scripts/{name}.py"):
            return spec_from_loader(name, self)

    def get_filename(self, name):
        return f"content/Assets/Package/scripts/{name}.py"

    def get_data(self, path):
        script = AssetSystem.LoadAssetSync(path[len("content/") :], TextAsset)
        text = script.AssetObject.bytes
        script.Release()
        return text


open_stores()
AssetSystem.SetResourceSimulation(False)
AssetSystem.Initialize("Assets/Package", 8)
sys.meta_path.append(AssetScripts())

import sample

print("Hello from Python {}.{}".format(*sys.version_info))

"""The first script that the client runs. Whatever the game does begins here.

This one opens the assets that come with the client and starts a sample: content/Assets/Package/scripts/sample.py. Change either of
them and start ./play again, or run a script of your own in place of this one: ./play --boot FILE. Such a script has no assets, and
so no shaders, until it opens them as this one does.

The client's classes are imported from modules that are named like their namespaces, and have the same members as in C#. A value
that belongs to a class itself is a pair of functions: Time.timeScale is Time.get_timeScale() and Time.set_timeScale(2).
dir(Engine) lists the classes. After "from pydoc import help", help(Camera) shows what a camera has and what its methods take.
Vectors and rotations come from vosk_math.

What scripts print is seen in the terminal and in the log file, what they write with xlog in the log file alone.
"""

import sys
from importlib.abc import SourceLoader
from importlib.util import spec_from_loader

from Ambrix.AssetBundles import AssetPathHelper, AssetSystem, PackedFile, PatchHelper, PatchManager, PatchManifest, ReadOnlyFile
from Engine import Resources, TextAsset


class ContentScripts(SourceLoader):
    """Finds what scripts import: "import sample" runs the file sample.py in one of these folders of the content."""

    folders = ["", "Assets/Package/scripts/"]

    def find_spec(self, name, path, target=None):
        return spec_from_loader(name, self) if self.get_filename(name) else None

    def get_filename(self, name):
        for folder in self.folders:
            if Resources.LoadText(f"{folder}{name}.py") is not None:
                return f"content/{folder}{name}.py"

    def get_data(self, path):
        return Resources.LoadText(path[len("content/") :]).encode()


def open_stores():
    """Assets lie packed in bundles, and bundles in stores. The manifest says which bundle an asset is in and what it needs."""
    patches = PatchManager.get_Instance()
    with open(AssetPathHelper.MakeStreamingLoadPath(PatchHelper.ManifestName), encoding="utf-8") as manifest:
        patches._localPatchManifest = PatchManifest.Deserialize(manifest.read())
    patches._BuildInVFS = ReadOnlyFile(AssetPathHelper.VFS_INFO)
    # Here vosk_dlc.py keeps the bundles that the client was shipped without.
    patches.CheckSandboxDirectory()
    patches._VFS = PackedFile(AssetPathHelper.MakePersistentLoadPath(AssetPathHelper.VFS_INFO))
    AssetSystem.SetResourceSimulation(False)
    AssetSystem.Initialize("Assets/Package", 8)


sys.meta_path.append(ContentScripts())
open_stores()

# An asset is loaded by its path below content/Assets/Package. What is loaded stays until it is released, and so does its bundle: here
# that of all scripts.
scripts = AssetSystem.LoadAssetSync("scripts/sample.py", TextAsset)
import sample

print("Hello from Python {}.{}".format(*sys.version_info))

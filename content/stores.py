"""Opens the assets that come with the client. Start a script that needs assets with "import stores". Then

    AssetSystem.LoadAssetSync("shaders/Objects/Lit.shader", Shader).AssetObject

returns an asset by its path below content/Assets/Package or content. The asset stays loaded until its handle is released.
Shader.Find("Objects/Lit"), and Resources.Load for any asset, return the asset without a handle: it stays loaded as long as a
script refers to it.
"""

from Ambrix.AssetBundles import AssetPathHelper, AssetSystem, PackedFile, PatchHelper, PatchManager, PatchManifest, ReadOnlyFile

# Assets are packed in bundles, and bundles in stores. The manifest lists the bundle and the dependencies of each asset.
patches = PatchManager.get_Instance()
with open(AssetPathHelper.MakeStreamingLoadPath(PatchHelper.ManifestName), encoding="utf-8") as manifest:
    patches._localPatchManifest = PatchManifest.Deserialize(manifest.read())
patches._BuildInVFS = ReadOnlyFile(AssetPathHelper.VFS_INFO)
# The store for downloaded bundles: see vosk_dlc.py.
downloads_path = AssetPathHelper.MakePersistentLoadPath(AssetPathHelper.VFS_INFO)
try:
    patches.CheckSandboxDirectory()
    patches._VFS = PackedFile(downloads_path)
except Exception as error:  # The disk is full, or the directory belongs to another user. Most players need no downloads.
    print("Downloaded assets cannot be stored:", str(error).partition("\n")[0])
    patches._VFS = ReadOnlyFile(downloads_path)
AssetSystem.SetResourceSimulation(False)
AssetSystem.Initialize("Assets/Package", 8)


def list_files(directory):
    """Returns the names of the files in a directory of the content, such as "Assets/Package/scripts"."""
    paths = [asset.AssetPath.rpartition("/") for asset in patches._localPatchManifest.AssetList]
    return sorted(name for parent, _, name in paths if parent == directory)

"""Opens the assets that come with the client. A script that needs any begins with "import stores"; then

    AssetSystem.LoadAssetSync("shaders/Objects/Lit.shader", Shader).AssetObject

is an asset, by its path below content/Assets/Package or content. It stays until its handle is released. Shader.Find("Objects/Lit"),
and Resources.Load for any asset, give the same one without a handle: it stays for as long as a script has it.
"""

from Ambrix.AssetBundles import AssetPathHelper, AssetSystem, PackedFile, PatchHelper, PatchManager, PatchManifest, ReadOnlyFile

# Assets lie packed in bundles, and bundles in stores. The manifest says which bundle an asset is in and what it needs.
patches = PatchManager.get_Instance()
with open(AssetPathHelper.MakeStreamingLoadPath(PatchHelper.ManifestName), encoding="utf-8") as manifest:
    patches._localPatchManifest = PatchManifest.Deserialize(manifest.read())
patches._BuildInVFS = ReadOnlyFile(AssetPathHelper.VFS_INFO)
# Here vosk_dlc.py keeps the bundles that the client was shipped without.
downloaded = AssetPathHelper.MakePersistentLoadPath(AssetPathHelper.VFS_INFO)
try:
    patches.CheckSandboxDirectory()
    patches._VFS = PackedFile(downloaded)
except Exception as error:  # the disk is full, or the folder is somebody else's: most players miss nothing
    print("Assets that are downloaded cannot be kept:", str(error).partition("\n")[0])
    patches._VFS = ReadOnlyFile(downloaded)
AssetSystem.SetResourceSimulation(False)
AssetSystem.Initialize("Assets/Package", 8)


def files_in(folder):
    """The names of the files in a folder of the content, such as "Assets/Package/scripts"."""
    paths = [asset.AssetPath.rpartition("/") for asset in patches._localPatchManifest.AssetList]
    return sorted(name for place, _, name in paths if place == folder)

"""Downloads bundles that are listed in the manifest but missing in the stores on this computer.

The client calls these functions by name. It requests a missing bundle with DownloadBundle and then checks in every frame
whether the bundle has arrived. Assets of the bundle load after that. The client requests a bundle again if a patch changes it
or if a store loses it.
"""

import os
from functools import partial
from itertools import count
from time import monotonic

import xlog
from Ambrix.AssetBundles import AssetBundleFileUtility, AssetPathHelper, DownloadSystem
from Ambrix.AssetBundles import PackedFile, PatchHelper, PatchManager, ReadOnlyFile

# The address of the bundles, such as "https://example.org/bundles/"; the name of each file is the hash of its bundle.
SERVER = ""
MAX_DOWNLOADS = 4
TIMEOUT = 10  # the seconds without new data after which a download fails
RETRY_DELAY = 2  # the seconds before a failed download or write is tried again

patches = PatchManager.get_Instance()
active_hashes = set()  # the hashes of the bundles that are being downloaded and stored
retries = []  # pairs of a time and a function to call then
extra_stores = {}  # the stores that this client has created because another client uses the main store, by name
cleaned_stores = set()  # the paths of the stores whose partial downloads were deleted

# Open the extra stores of clients that have run at the same time as others.
for number in count(2):
    path = AssetPathHelper.MakePersistentLoadPath(f"{AssetPathHelper.VFS_INFO}{number}")
    if not os.path.exists(path):
        break
    patches.AddDlcVFS(path, ReadOnlyFile(path))


def DownloadBundle(name, is_synchronous):
    """Downloads a bundle into the store of downloaded content."""
    bundle = patches._localPatchManifest.FindBundle(name)
    if not bundle or bundle.Hash in active_hashes or patches.CheckWebContent(name, {}, {}):
        return
    if not SERVER:
        raise LookupError(f"The bundle {name} is missing and cannot be downloaded: vosk_dlc.SERVER is not set.")
    hash = bundle.Hash
    try:
        path = cache_path(get_writable_store(), hash)
    except Exception as error:
        xlog.warn(f"No store can be written for the bundle {name}. Next attempt in {RETRY_DELAY} s: {error}")
        retries.append((monotonic() + RETRY_DELAY, partial(DownloadBundle, name, False)))
        return
    active_hashes.add(hash)
    DownloadSystem.SetMaxDownlaoder(MAX_DOWNLOADS)
    file = DownloadSystem.AddDownloaderFile(SERVER + hash, path, hash, 0, TIMEOUT)
    file.AddFinishCb(partial(store_bundle, name))
    file.AddFailCb(partial(retry_download, name, hash))


def DownloaderTick():
    """Updates all downloads. The game calls this function in every frame, and the client calls it while it waits for a
    bundle."""
    for task in [task for task in retries if task[0] <= monotonic()]:
        retries.remove(task)
        task[1]()
    DownloadSystem.Update()


def CheckAsset(path):
    """The client calls this function when a script loads an asset before stores.py has opened the assets."""
    raise LookupError(f'Cannot load {path}: add "import stores" to the script first.')


def get_writable_store():
    """Returns the store that this client can write to: the main store, or an extra store while another client uses the main
    one."""
    target = patches._VFS
    number = 1
    while not target.CanWrite:
        number += 1
        name = f"{AssetPathHelper.VFS_INFO}{number}"
        if name not in extra_stores:
            extra_stores[name] = PackedFile(AssetPathHelper.MakePersistentLoadPath(name))
            patches.AddDlcVFS(name, extra_stores[name])
        target = extra_stores[name]
    delete_partial_downloads(target)
    return target


def delete_partial_downloads(target):
    """Deletes the partial downloads of earlier clients that used this store. Their bundles may never be requested again."""
    if target.GetStorePath() in cleaned_stores:
        return
    cleaned_stores.add(target.GetStorePath())
    directory, prefix = os.path.split(cache_path(target, ""))
    for file in os.listdir(directory) if os.path.isdir(directory) else ():
        if file.startswith(prefix):
            os.remove(os.path.join(directory, file))


def cache_path(target, hash):
    """Returns the path of a download. It contains the name of the store, so clients that run at the same time use different
    files."""
    return PatchHelper.MakeSandboxCacheFilePath(f"{os.path.basename(target.GetStorePath())}.{hash}")


def store_bundle(name, number, path, hash):
    DownloadSystem.RemoveDownloadFile(number)
    if not os.path.exists(path):  # PatchHelper.ClearSandbox() has deleted it.
        active_hashes.discard(hash)
        DownloadBundle(name, False)
        return
    try:
        target = get_writable_store()
        added = target.AddFile(hash, path) >= 0
    except Exception as error:
        xlog.warn(str(error))
        added = False
    if added:
        active_hashes.discard(hash)
        AssetPathHelper.DeleteAssetPath(path)
        remove_replaced_bundles(target, name, hash)
    else:
        xlog.warn(f"The bundle {name} cannot be stored. Is the disk full? Next attempt in {RETRY_DELAY} s.")
        retries.append((monotonic() + RETRY_DELAY, partial(store_bundle, name, number, path, hash)))


def remove_replaced_bundles(target, name, hash):
    """Removes bundles that a patch has replaced, after their new versions have been stored. A file next to the store lists the
    name and the version of each stored bundle."""
    import json  # Import it here to keep the start of the game fast.

    path = target.GetStorePath() + ".bundles"
    manifest = patches._localPatchManifest
    try:
        bundles = json.loads(AssetBundleFileUtility.ReadFile(path) or "{}")
        bundles[hash] = name, manifest.ResourceVersion
        replaced = [
            old
            for old, (bundle_name, version) in bundles.items()
            if version <= manifest.ResourceVersion and is_replaced(old, manifest.FindBundle(bundle_name))
        ]
        if replaced:
            used = {bundle.Hash for bundle in manifest.GetAllBundles()} | find_package_hashes()
            for old in set(replaced) - used:
                if target.Contains(old):
                    target.RemoveFile(old)
                del bundles[old]
        AssetBundleFileUtility.CreateFile(path, json.dumps(bundles))
    except Exception as error:
        xlog.warn(f"Cannot remove replaced bundles from {target.GetStorePath()}: {error}")


def is_replaced(hash, bundle):
    """Returns whether a newer version of the bundle is stored, or the manifest no longer lists the bundle."""
    return (
        not bundle
        or bundle.Hash != hash
        and (patches.CheckWebContent(bundle.BundleName, {}, {}) or patches._BuildInVFS.Contains(bundle.Hash))
    )


def find_package_hashes():
    """Returns the hashes of the stored files that resource packages use. The list of a package is next to its directory."""
    import json
    from glob import iglob

    hashes = set()
    for path in iglob(AssetPathHelper.MakePersistentLoadPath("**/*.list"), recursive=True):
        try:
            with open(path, encoding="utf-8") as package:
                hashes.update(file["store"] for file in json.load(package)["files"])
        except (ValueError, KeyError, TypeError):
            pass  # The file is not a list but belongs to a package.
    return hashes


def retry_download(name, hash, number):
    xlog.warn(f"{DownloadSystem.CheckDownloadInfo(number).WebURL} was not downloaded. Next attempt in {RETRY_DELAY} s.")
    DownloadSystem.RemoveDownloadFile(number)
    active_hashes.discard(hash)
    retries.append((monotonic() + RETRY_DELAY, partial(DownloadBundle, name, False)))

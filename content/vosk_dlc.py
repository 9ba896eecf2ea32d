"""Fetches the bundles that the manifest names and no store on this machine holds.

The client calls these functions by their names. It asks for a bundle that is missing, and then looks each frame whether it has
arrived. Whatever needs the bundle waits until then. When a patch brings another version of it, or a store has lost something
meanwhile, the client asks again.
"""

import os
from functools import partial
from itertools import count
from time import monotonic

import xlog
from Ambrix.AssetBundles import AssetBundleFileUtility, AssetPathHelper, DownloadSystem
from Ambrix.AssetBundles import PackedFile, PatchHelper, PatchManager, ReadOnlyFile

SERVER = ""  # where the bundles lie, each in a file that is named by its hash, such as "https://example.org/bundles/"
MOST_AT_ONCE = 4
SILENCE = 10  # how many seconds without a new byte end an attempt
PAUSE = 2  # how many seconds pass before the next one

patches = PatchManager.get_Instance()
under_way = set()  # the hashes of the bundles that are being fetched and stored
later = []  # what is to be tried again: when, and how
further_stores = {}  # stores beside the usual one, by their names
cleared = set()  # the paths of those that were cleared of unfinished files

# What further clients have fetched, each into a store of its own, is there for all.
for number in count(2):
    path = AssetPathHelper.MakePersistentLoadPath(f"{AssetPathHelper.VFS_INFO}{number}")
    if not os.path.exists(path):
        break
    patches.AddDlcVFS(path, ReadOnlyFile(path))


def DownloadBundle(name, is_waited_for):
    """Fetches a bundle into the store of downloaded content."""
    bundle = patches._localPatchManifest.FindBundle(name)
    if not bundle or bundle.Hash in under_way or patches.CheckWebContent(name, {}, {}):
        return
    if not SERVER:
        raise LookupError(f"The bundle {name} is missing, and vosk_dlc.SERVER does not say where to fetch it from.")
    hash = bundle.Hash
    try:
        path = cache_path(own_store(), hash)
    except Exception as error:
        xlog.warn(f"There is no place for the bundle {name}, which is tried again in {PAUSE} s: {error}")
        later.append((monotonic() + PAUSE, partial(DownloadBundle, name, False)))
        return
    under_way.add(hash)
    DownloadSystem.SetMaxDownlaoder(MOST_AT_ONCE)
    file = DownloadSystem.AddDownloaderFile(SERVER + hash, path, hash, 0, SILENCE)
    file.AddFinishCb(partial(store, name))
    file.AddFailCb(partial(try_again, name, hash))


def DownloaderTick():
    """Moves all downloads on. Besides the client, which calls it while it blocks for a bundle, the game calls it every frame."""
    for task in [task for task in later if task[0] <= monotonic()]:
        later.remove(task)
        task[1]()
    DownloadSystem.Update()


def CheckAsset(path):
    """Hears of loads before stores.py has opened the assets: nothing can come of them."""
    raise LookupError(f'{path} cannot be loaded yet: the script needs "import stores" first.')


def own_store():
    """The store that this client may change: the usual one, or one beside it while another client has that."""
    target = patches._VFS
    number = 1
    while not target.CanWrite:
        number += 1
        name = f"{AssetPathHelper.VFS_INFO}{number}"
        if name not in further_stores:
            further_stores[name] = PackedFile(AssetPathHelper.MakePersistentLoadPath(name))
            patches.AddDlcVFS(name, further_stores[name])
        target = further_stores[name]
    clear_unfinished(target)
    return target


def clear_unfinished(target):
    """Deletes what earlier clients with this store were fetching when they ended. It may never be asked for again."""
    if target.GetStorePath() in cleared:
        return
    cleared.add(target.GetStorePath())
    folder, begin = os.path.split(cache_path(target, ""))
    for file in os.listdir(folder) if os.path.isdir(folder) else ():
        if file.startswith(begin):
            os.remove(os.path.join(folder, file))


def cache_path(target, hash):
    """Clients that run at the same time do not take each other's files."""
    return PatchHelper.MakeSandboxCacheFilePath(f"{os.path.basename(target.GetStorePath())}.{hash}")


def store(name, number, path, hash):
    DownloadSystem.RemoveDownloadFile(number)
    if not os.path.exists(path):  # PatchHelper.ClearSandbox() has deleted it
        under_way.discard(hash)
        DownloadBundle(name, False)
        return
    try:
        target = own_store()
        added = target.AddFile(hash, path) >= 0
    except Exception as error:
        xlog.warn(str(error))
        added = False
    if added:
        under_way.discard(hash)
        AssetPathHelper.DeleteAssetPath(path)
        remove_former(target, name, hash)
    else:
        xlog.warn(f"The bundle {name} cannot be stored and is tried again in {PAUSE} s. Is the disk full?")
        later.append((monotonic() + PAUSE, partial(store, name, number, path, hash)))


def remove_former(target, name, hash):
    """Removes the bundles that a patch has replaced, once the new ones are there. A file beside the store says which is which."""
    import json  # takes a moment, which the start of the game need not wait for

    path = target.GetStorePath() + ".bundles"
    manifest = patches._localPatchManifest
    try:
        bundles = json.loads(AssetBundleFileUtility.ReadFile(path) or "{}")
        bundles[hash] = name, manifest.ResourceVersion
        former = [
            old
            for old, (known, version) in bundles.items()
            if version <= manifest.ResourceVersion and is_replaced(old, manifest.FindBundle(known))
        ]
        if former:
            named = {bundle.Hash for bundle in manifest.GetAllBundles()} | named_by_packages()
            for old in set(former) - named:
                if target.Contains(old):
                    target.RemoveFile(old)
                del bundles[old]
        AssetBundleFileUtility.CreateFile(path, json.dumps(bundles))
    except Exception as error:
        xlog.warn(f"Former bundles stay in {target.GetStorePath()}: {error}")


def is_replaced(hash, bundle):
    """Whether a newer version is there, or the manifest does not have the bundle any more."""
    return not bundle or bundle.Hash != hash and (
        patches.CheckWebContent(bundle.BundleName, {}, {}) or patches._BuildInVFS.Contains(bundle.Hash)
    )


def named_by_packages():
    """The members of stores that resource packages need. Their lists lie beside their folders."""
    import json
    from glob import iglob

    names = set()
    for path in iglob(AssetPathHelper.MakePersistentLoadPath("**/*.list"), recursive=True):
        try:
            with open(path, encoding="utf-8") as package:
                names.update(file["store"] for file in json.load(package)["files"])
        except (ValueError, KeyError, TypeError):
            pass  # It is a file of a package.
    return names


def try_again(name, hash, number):
    xlog.warn(f"{DownloadSystem.CheckDownloadInfo(number).WebURL} has not arrived. The bundle is tried again in {PAUSE} s.")
    DownloadSystem.RemoveDownloadFile(number)
    under_way.discard(hash)
    later.append((monotonic() + PAUSE, partial(DownloadBundle, name, False)))

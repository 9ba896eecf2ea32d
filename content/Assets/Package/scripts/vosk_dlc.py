"""Fetches the bundles that the manifest names and no store on this machine holds.

The client calls these functions by their names. It asks once for a bundle that is missing, and then looks each frame whether it
has arrived. Whatever needs the bundle waits until then.
"""

from time import monotonic

import xlog
from Ambrix.AssetBundles import AssetPathHelper, DownloadSystem, PatchHelper, PatchManager

SERVER = ""  # where the bundles lie, each in a file that is named by its hash, such as "https://example.org/bundles/"
MOST_AT_ONCE = 4
SILENCE = 10  # how many seconds without a new byte end an attempt
PAUSE = 2  # how many seconds pass before the next one

patches = PatchManager.get_Instance()
retries = {}  # when to try failed files again, by their numbers


def DownloadBundle(name, is_waited_for):
    """Fetches a bundle into the store of downloaded content."""
    if not SERVER:
        xlog.error(f"The bundle {name} is missing, and vosk_dlc.SERVER does not say where to fetch it from.")
        return
    bundle = patches._localPatchManifest.FindBundle(name)
    path = PatchHelper.MakeSandboxCacheFilePath(bundle.Hash)
    DownloadSystem.SetMaxDownlaoder(MOST_AT_ONCE)
    file = DownloadSystem.AddDownloaderFile(SERVER + bundle.Hash, path, bundle.Hash, 0, SILENCE)
    file.AddFinishCb(store)
    file.AddFailCb(try_again)


def DownloaderTick():
    """Moves all downloads on. Besides the client, which calls it while it blocks for a bundle, the game calls it every frame."""
    for number in [number for number, due in retries.items() if due <= monotonic()]:
        del retries[number]
        DownloadSystem.RetryDownloadFile(number)
    DownloadSystem.Update()


def CheckAsset(path):
    """Hears of loads while assets are simulated, which ends before the first one."""


def store(number, path, hash):
    patches._VFS.AddFile(hash, path)
    AssetPathHelper.DeleteAssetPath(path)
    DownloadSystem.RemoveDownloadFile(number)


def try_again(number):
    file = DownloadSystem.CheckDownloadInfo(number)
    xlog.warn(f"{file.WebURL} has not arrived and is tried again in {PAUSE} s.")
    file.Stop()
    retries[number] = monotonic() + PAUSE

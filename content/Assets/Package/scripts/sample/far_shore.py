"""The far shore of the lake is not there when the client starts: it is downloaded while you come near.

What stands there is a resource package, content/Assets/Package/packages/lake. The packer leaves it in a folder beside the client's
content. A small server on this machine gives it out from there, as one far away would.
"""

from itertools import count
from math import inf
from select import select

import xlog
from Ambrix import LogicConfig
from Ambrix.AssetBundles import AssetPathHelper, AssetSystem, CppVirtualFileSystem
from Engine import Application, Camera, Time
from vosk_math import Vector3
from VOSKKaldor import KaldorManager

from sample.telling import tell

ENTRY = {"group": "nature", "en": "A shore that is downloaded", "zh": "下载来的彼岸", "place": (-62, 9, -46), "turn": (0, 262)}

PLACE = Vector3(-95, 5, -50)
NEAR = 65  # how close one comes before the download begins
SPEED = 100_000  # in bytes a second, as over a poor line
PAUSE = 5  # seconds until it is tried again, as when the disk is full

SERVER = """
import sys
from functools import partial
from http.server import SimpleHTTPRequestHandler, ThreadingHTTPServer
from threading import Thread

server = ThreadingHTTPServer(("127.0.0.1", 0), partial(SimpleHTTPRequestHandler, directory=sys.argv[1]))
print(server.server_port, flush=True)
Thread(target=server.serve_forever, daemon=True).start()
sys.stdin.read()  # until the client ends
"""

server = None
address = None  # of the package's list
package = None
scene = None
due = 0  # when the download begins, if one is near then


def tick(frame, now):
    global server, address, due
    if now < due or not is_near():
        return
    server = server or start_server()
    if not address:
        # It says its port once it listens.
        if not select([server.stdout], [], [], 0)[0]:
            return
        address = f"http://127.0.0.1:{int(server.stdout.readline())}/lake.json"
    due = inf
    try:
        download()
    except Exception as error:
        try_again(error)


def start_server():
    from subprocess import DEVNULL, PIPE, Popen  # takes a moment, which the start of the game need not wait for

    return Popen(["python3", "-I", "-c", SERVER, Application.get_dataPath() + "/packages"], stdin=PIPE, stdout=PIPE, stderr=DEVNULL)


def is_near():
    camera = Camera.get_main()
    return camera and (camera.transform.position - PLACE).magnitude < NEAR


def download():
    global package
    if not package:
        store = open_store()
        KaldorManager.Init(Application.identifier, "", "", "", "")
        package = KaldorManager.CreateDownloader("Label", 0, "lake", "", "", False)
        package.label = "far"
        LogicConfig.SetDownloaderVFS(package, store, True)
        package.downloader.SetThrottleNetSpeed(SPEED)
        package.downloader.OnInitFail += lambda code, error: try_again(error)
        package.SetProgressCB(tell_progress)
        package.SetBatchEndCB(appear)
    KaldorManager.StartDownload(package.kvexId, address, [], [], "")


def try_again(error):
    global due
    xlog.error(f"The far shore has not arrived: {error}")
    due = Time.get_time() + PAUSE


def open_store():
    """The assets of bundles are found when these are in a store. Each client that runs has one of its own."""
    for number in count(1):
        path = AssetPathHelper.MakePersistentLoadPath(f"packages{number}")
        store = CppVirtualFileSystem(path, path + ".npk")
        if store.CanWrite:
            return store


def tell_progress(batch, received, total, speed, files):
    if speed and is_near():
        tell(f"The far shore: {received * 100 // total} %, {speed / 1000:.0f} KB/s, {(total - received) / speed:.0f} s left")


def appear(batch, files, missing, status, error):
    global scene
    if status == -3:  # all is there
        scene = AssetSystem.LoadSceneAsync("packages/lake/far/scenes/FarShore.json", True)
        if is_near():
            tell("The far shore is there.")
    else:
        try_again(error)

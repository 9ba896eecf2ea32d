"""The far shore of the lake is downloaded when you come near.

The shore is a resource package, content/Assets/Package/packages/lake. The packer writes it to a directory next to the client's
content. A small local web server provides it from there, like a remote server would.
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

from sample.telling import show_message

ENTRY = {"group": "nature", "en": "A shore that is downloaded", "zh": "下载来的彼岸", "position": (-62, 9, -46), "rotation": (0, 262)}

POSITION = Vector3(-95, 5, -50)
DOWNLOAD_DISTANCE = 65  # the distance in meters at which the download starts
MAX_SPEED = 100_000  # bytes per second, like a slow connection
RETRY_DELAY = 5  # the seconds before a failed download is tried again, for example when the disk is full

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
address = None  # the address of the package's file list
package = None
scene = None
next_attempt = 0  # the game time at which the download may start


def tick(frame, now):
    global server, address, next_attempt
    if now < next_attempt or not is_near():
        return
    server = server or start_server()
    if not address:
        # The server prints its port when it is ready.
        if not select([server.stdout], [], [], 0)[0]:
            return
        address = f"http://127.0.0.1:{int(server.stdout.readline())}/lake.json"
    next_attempt = inf
    try:
        download()
    except Exception as error:
        schedule_retry(error)


def start_server():
    from subprocess import DEVNULL, PIPE, Popen  # Import it here to keep the start of the game fast.

    return Popen(
        ["python3", "-I", "-c", SERVER, Application.get_dataPath() + "/packages"], stdin=PIPE, stdout=PIPE, stderr=DEVNULL
    )


def is_near():
    camera = Camera.get_main()
    return camera and (camera.transform.position - POSITION).magnitude < DOWNLOAD_DISTANCE


def download():
    global package
    if not package:
        store = open_store()
        KaldorManager.Init(Application.identifier, "", "", "", "")
        package = KaldorManager.CreateDownloader("Label", 0, "lake", "", "", False)
        package.label = "far"
        LogicConfig.SetDownloaderVFS(package, store, True)
        package.downloader.SetThrottleNetSpeed(MAX_SPEED)
        package.downloader.OnInitFail += lambda code, error: schedule_retry(error)
        package.SetProgressCB(show_progress)
        package.SetBatchEndCB(on_batch_end)
    KaldorManager.StartDownload(package.kvexId, address, [], [], "")


def schedule_retry(error):
    global next_attempt
    xlog.error(f"The far shore could not be downloaded: {error}")
    next_attempt = Time.get_time() + RETRY_DELAY


def open_store():
    """Opens a store for the downloaded bundles, from which their assets are loaded. Each running client has its own."""
    for number in count(1):
        path = AssetPathHelper.MakePersistentLoadPath(f"packages{number}")
        store = CppVirtualFileSystem(path, path + ".npk")
        if store.CanWrite:
            return store


def show_progress(batch, received, total, speed, files):
    if speed and is_near():
        percent, remaining = received * 100 // total, (total - received) / speed
        show_message(f"Downloading the far shore: {percent} %, {speed / 1000:.0f} KB/s, {remaining:.0f} s left")


def on_batch_end(batch, files, missing, status, error):
    global scene
    if status == -3:  # All files are complete.
        scene = AssetSystem.LoadSceneAsync("packages/lake/far/scenes/FarShore.json", True)
        if is_near():
            show_message("The far shore has appeared.")
    else:
        schedule_retry(error)

"""The boot script of a random play: the sample and a game server to talk to, with a note of every frame and of what grows. See play.py."""

import gc
import json
import os
import random
import time

import StartGame
import sample
from Ambrix import LogicConfig
from Ambrix.AssetBundles import AssetSystem
from Engine import Application, Camera, Object, SceneManager, SceneObject
from vosk_brindle_mesh_client import BrindleMeshClient
from vosk_math import Vector3
from VoskEngine import AutoPerf

from sample import menu
from sample.offers import offers

LONGER = 0.05  # seconds that a frame may last longer than its neighbours
PERIOD = 10  # seconds between two lines of the report

report = open(os.environ["RANDOM_PLAY_REPORT"], "a", buffering=1)
chance = random.Random(int(os.environ["RANDOM_PLAY_SEED"]))
state = {"last": time.monotonic(), "busy": time.thread_time(), "told": time.monotonic(), "scene": None, "online": False}
frames = []  # how long each lasted, and how much of that this thread had the processor
entries = []  # of the menu, those that have not had their turn
heard = {}  # what the game server has said, and how often

recorder = SceneObject("Recorder")
Object.DontDestroyOnLoad(recorder)
recorder = recorder.AddComponent(AutoPerf)
recorder.StartProfile(f"frames_{os.getpid()}")


def tell(**line):
    report.write(json.dumps({"run": os.getpid(), "at": round(time.monotonic(), 3), **line}) + "\n")


def tick(frame, unscaled, now):
    sample.tick(frame, unscaled, now)
    server.Update()
    here, busy = time.monotonic(), time.thread_time()
    frames.append((here - state["last"], busy - state["busy"]))
    state["last"], state["busy"] = here, busy
    if len(frames) > 2:
        (before, _), (length, busy), (after, _) = frames[-3:]
        if length > max(before, after) + LONGER:
            tell(hitch=round(length * 1000), busy=round(busy * 1000), since=here - after - length, until=round(here - after, 3))
    if "canvas" in menu.state:  # the village is there
        play()
    if state["online"] and chance.random() < 0.05:
        server.SendEntityMsgToServer(1, 1, 1, 2, 2, 9, "Walk", b"here", b"")
    if here > state["told"] + PERIOD:
        measure(here)


def play():
    if chance.random() < 0.002:
        come_and_go()
    if chance.random() < 0.01:
        choose()
        if chance.random() < 0.3:  # and leaves before anything of it is there
            choose()
    if chance.random() < 0.001:
        dawdle()
    if chance.random() < 0.002:
        Camera.get_main().transform.position = Vector3(chance.uniform(-120, 120), chance.uniform(2, 30), chance.uniform(-120, 120))


def come_and_go():
    """A second scene is there for a while, or is given back while it still loads. What is seen is still the village."""
    other = SceneManager.GetSceneByName("ActionViewer")
    if other:
        SceneManager.UnloadSceneAsync(other)
    if state["scene"]:
        state["scene"].Release()
        state["scene"] = None
    else:
        state["scene"] = AssetSystem.LoadSceneAsync("scenes/ActionViewer.json", True)
        state["scene"].Completed += hide
        if chance.random() < 0.3:
            come_and_go()


def hide(scene):
    if scene.IsOk:
        SceneManager.GetSceneByName("ActionViewer").GetRootObjects()[0].SetActive(False)


def dawdle():
    """A frame that takes long, as on a machine that does something else. It counts as no hitch."""
    time.sleep(chance.uniform(0.2, 2))
    forget()


def forget(*_):
    """What has passed since the last frame is not counted."""
    state["last"], state["busy"] = time.monotonic(), time.thread_time()


def choose():
    """Each entry of the menu has its turn. In between the player comes back."""
    if menu.state["visited"] or not menu.state["menu"]:
        menu.press()
        return
    if not entries:
        entries.extend(script for script in offers() if not (hasattr(script, "missing") and script.missing()))
        chance.shuffle(entries)
    script = entries.pop()
    tell(visits=script.__name__)
    menu.visit(script)


class Listener:
    """Of the game server, which may be gone at any time."""

    def __getattr__(self, name):
        if not name.startswith(("On", "Handle")):
            raise AttributeError(name)
        return lambda *what: self.hear(name)

    def hear(self, name):
        heard[name] = heard.get(name, 0) + 1
        if name.startswith("On"):
            state["online"] = name in ("OnConnectSuccess", "OnReconnectSuccess")
        if name in ("OnConnectFailed", "OnReconnectFailed", "OnCloseByServer"):
            log_in()


def log_in():
    port = int(os.environ["RANDOM_PLAY_SERVER"])
    server.LoginWithFakeOpenId("player", "127.0.0.1", port, port, {"use_kcp": chance.random() < 0.5, "connect_timeout_sec": 3})


def measure(here):
    pages = int(open("/proc/self/statm").read().split()[1])
    tell(
        frames=len(frames),
        median=round(sorted(frames)[len(frames) // 2][0] * 1000),
        longest=round(max(frames)[0] * 1000),
        memory=pages * os.sysconf("SC_PAGE_SIZE") >> 20,
        files=len(os.listdir("/proc/self/fd")),
        threads=len(os.listdir("/proc/self/task")),
        python=len(gc.get_objects()),
        roots=sum(len(SceneManager.GetSceneAt(i).GetRootObjects()) for i in range(SceneManager.get_sceneCount())),
        server=heard,
    )
    state["told"] = here
    del frames[:-3]


server = BrindleMeshClient()
server.SetHandler(Listener())
log_in()
LogicConfig.set_LogicTick(tick)
LogicConfig.set_LogicPause(forget)
Application.set_runInBackground(False)  # without the focus the client is paused

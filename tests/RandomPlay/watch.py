"""The boot script of a random play: see play.py. It runs the sample with random menu entries, connects to a game server, and
records frame times and memory usage."""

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

HITCH_TIME = 0.05  # the seconds by which a frame must be longer than its neighbors to count as a hitch
REPORT_INTERVAL = 10  # the seconds between two measurements

report = open(os.environ["RANDOM_PLAY_REPORT"], "a", buffering=1)
rng = random.Random(int(os.environ["RANDOM_PLAY_SEED"]))
state = {
    "last": time.monotonic(),
    "busy": time.thread_time(),
    "last_measurement": time.monotonic(),
    "scene": None,
    "online": False,
}
frames = []  # the duration of each frame, and the CPU time of this thread
entries = []  # the menu entries that were not visited yet
events = {}  # the events from the game server and their counts

recorder = SceneObject("Recorder")
Object.DontDestroyOnLoad(recorder)
recorder = recorder.AddComponent(AutoPerf)
recorder.StartProfile(f"frames_{os.getpid()}")


def report_line(**line):
    report.write(json.dumps({"run": os.getpid(), "at": round(time.monotonic(), 3), **line}) + "\n")


def tick(frame, unscaled, now):
    sample.tick(frame, unscaled, now)
    server.Update()
    current_time, busy = time.monotonic(), time.thread_time()
    frames.append((current_time - state["last"], busy - state["busy"]))
    state["last"], state["busy"] = current_time, busy
    if len(frames) > 2:
        (before, _), (length, busy), (after, _) = frames[-3:]
        if length > max(before, after) + HITCH_TIME:
            end = current_time - after
            report_line(hitch=round(length * 1000), busy=round(busy * 1000), since=end - length, until=round(end, 3))
    if "canvas" in menu.state:  # The village has loaded.
        play()
    if state["online"] and rng.random() < 0.05:
        server.SendEntityMsgToServer(1, 1, 1, 2, 2, 9, "Walk", b"here", b"")
    if current_time > state["last_measurement"] + REPORT_INTERVAL:
        measure(current_time)


def play():
    if rng.random() < 0.002:
        toggle_scene()
    if rng.random() < 0.01:
        toggle_entry()
        if rng.random() < 0.3:  # Leaves the entry before it has loaded.
            toggle_entry()
    if rng.random() < 0.001:
        simulate_slow_frame()
    if rng.random() < 0.002:
        Camera.get_main().transform.position = Vector3(rng.uniform(-120, 120), rng.uniform(2, 30), rng.uniform(-120, 120))


def toggle_scene():
    """Loads or unloads a second scene, sometimes while it is still loading. Only the village remains visible."""
    other = SceneManager.GetSceneByName("ActionViewer")
    if other:
        SceneManager.UnloadSceneAsync(other)
    if state["scene"]:
        state["scene"].Release()
        state["scene"] = None
    else:
        state["scene"] = AssetSystem.LoadSceneAsync("scenes/ActionViewer.json", True)
        state["scene"].Completed += hide
        if rng.random() < 0.3:
            toggle_scene()


def hide(scene):
    if scene.IsOk:
        SceneManager.GetSceneByName("ActionViewer").GetRootObjects()[0].SetActive(False)


def simulate_slow_frame():
    """Simulates a slow frame, as on a busy computer. It does not count as a hitch."""
    time.sleep(rng.uniform(0.2, 2))
    reset_time()


def reset_time(*_):
    """Excludes the time since the last frame from the measurements."""
    state["last"], state["busy"] = time.monotonic(), time.thread_time()


def toggle_entry():
    """Visits the menu entries in random order and returns after each one."""
    if menu.state["visited"] or not menu.state["menu"]:
        menu.press()
        return
    if not entries:
        entries.extend(script for script in offers() if not (hasattr(script, "missing") and script.missing()))
        rng.shuffle(entries)
    script = entries.pop()
    report_line(visits=script.__name__)
    menu.visit(script)


class Listener:
    """Handles the events of the game server, which can disappear at any time."""

    def __getattr__(self, name):
        if not name.startswith(("On", "Handle")):
            raise AttributeError(name)
        return lambda *arguments: self.on_event(name)

    def on_event(self, name):
        events[name] = events.get(name, 0) + 1
        if name.startswith("On"):
            state["online"] = name in ("OnConnectSuccess", "OnReconnectSuccess")
        if name in ("OnConnectFailed", "OnReconnectFailed", "OnCloseByServer"):
            log_in()


def log_in():
    port = int(os.environ["RANDOM_PLAY_SERVER"])
    server.LoginWithFakeOpenId("player", "127.0.0.1", port, port, {"use_kcp": rng.random() < 0.5, "connect_timeout_sec": 3})


def measure(current_time):
    pages = int(open("/proc/self/statm").read().split()[1])
    report_line(
        frames=len(frames),
        median=round(sorted(frames)[len(frames) // 2][0] * 1000),
        longest=round(max(frames)[0] * 1000),
        memory=pages * os.sysconf("SC_PAGE_SIZE") >> 20,
        files=len(os.listdir("/proc/self/fd")),
        threads=len(os.listdir("/proc/self/task")),
        python=len(gc.get_objects()),
        roots=sum(len(SceneManager.GetSceneAt(i).GetRootObjects()) for i in range(SceneManager.get_sceneCount())),
        server=events,
    )
    state["last_measurement"] = current_time
    del frames[:-3]


server = BrindleMeshClient()
server.SetHandler(Listener())
log_in()
LogicConfig.set_LogicTick(tick)
LogicConfig.set_LogicPause(reset_time)
Application.set_runInBackground(False)  # The client pauses while it does not have the focus.

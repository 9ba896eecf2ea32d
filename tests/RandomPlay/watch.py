"""The boot script of a random play: the sample, with a note of every frame and of what grows. See play.py."""

import gc
import json
import os
import random
import time

import StartGame
import sample
from Ambrix import LogicConfig
from Ambrix.AssetBundles import AssetSystem
from Engine import SceneObject

LONGER = 0.05  # seconds that a frame may last longer than its neighbours
PERIOD = 10  # seconds between two lines of the report

report = open(os.environ["RANDOM_PLAY_REPORT"], "a", buffering=1)
chance = random.Random(int(os.environ["RANDOM_PLAY_SEED"]))
state = {"last": time.monotonic(), "busy": time.thread_time(), "told": time.monotonic(), "number": 0, "scene": None}
frames = []  # how long each lasted, and how much of that this thread had the processor


def tell(**line):
    report.write(json.dumps({"at": round(time.monotonic(), 3), **line}) + "\n")


def tick(frame, unscaled, now):
    sample.tick(frame, unscaled, now)
    here, busy = time.monotonic(), time.thread_time()
    frames.append((here - state["last"], busy - state["busy"]))
    state["last"], state["busy"] = here, busy
    state["number"] += 1
    if len(frames) > 2 and frames[-2][0] > max(frames[-3][0], frames[-1][0]) + LONGER:
        tell(hitch=round(frames[-2][0] * 1000), busy=round(frames[-2][1] * 1000), frame=state["number"] - 1)
    if chance.random() < 0.002:
        come_and_go()
    if here > state["told"] + PERIOD:
        measure(here)


def come_and_go():
    """A second scene is there for a while."""
    if state["scene"]:
        state["scene"].Release()
        state["scene"] = None
    else:
        state["scene"] = AssetSystem.LoadSceneAsync("scenes/ActionViewer.json", True)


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
    )
    state["told"] = here
    del frames[:-3]


LogicConfig.set_LogicTick(tick)

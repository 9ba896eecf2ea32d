"""The boot script of the second client in a random play. It runs the sample and sometimes deletes the downloads of both
clients."""

import os
import random

import StartGame
import sample
from Ambrix import LogicConfig
from Ambrix.AssetBundles import PatchHelper

rng = random.Random(int(os.environ["RANDOM_PLAY_SEED"]))


def tick(frame, unscaled, now):
    sample.tick(frame, unscaled, now)
    if rng.random() < 0.005:
        PatchHelper.ClearSandbox()


LogicConfig.set_LogicTick(tick)

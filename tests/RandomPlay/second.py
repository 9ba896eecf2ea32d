"""The boot script of the second client of a random play: it looks at the sample as well, and clears what both have downloaded."""

import os
import random

import StartGame
import sample
from Ambrix import LogicConfig
from Ambrix.AssetBundles import PatchHelper

chance = random.Random(int(os.environ["RANDOM_PLAY_SEED"]))


def tick(frame, unscaled, now):
    sample.tick(frame, unscaled, now)
    if chance.random() < 0.005:
        PatchHelper.ClearSandbox()


LogicConfig.set_LogicTick(tick)

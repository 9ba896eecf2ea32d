"""Starts the sample, prints a line for the first frame and for the first frame with the village, and then quits."""

import StartGame, sample
from Ambrix import LogicConfig
from Engine import Application

frames = 0


def tick(*times):
    """Runs before the current frame is rendered, so everything that exists now was visible in the previous frame."""
    global frames
    frames += 1
    if frames == 2:
        print("First frame shown.", flush=True)
    if sample.scene.IsDone:
        print("Village shown.", flush=True)
        Application.Quit()
    sample.tick(*times)


LogicConfig.set_LogicTick(tick)

"""Starts the sample as ever, says when its pictures are seen, and ends with the village."""

import StartGame, sample
from Ambrix import LogicConfig
from Engine import Application

frames = 0


def tick(*times):
    """Runs before the frame's own picture: what is there now was seen in the one before."""
    global frames
    frames += 1
    if frames == 2:
        print("A picture is seen.", flush=True)
    if sample.scene.IsDone:
        print("The village is seen.", flush=True)
        Application.Quit()
    sample.tick(*times)


LogicConfig.set_LogicTick(tick)

"""Each click changes the graphics quality: high, medium or low.

The client starts with the highest level, or with the lowest one if it renders without a graphics card. It lowers the level when
the game runs too slowly, until the player chooses a level. The levels are pipeline assets in content/pipeline.
"""

from Ambrix.AssetBundles import AssetSystem
from NimbraRenderer import NimbraRenderPipelineAsset, QualitySettingManager

from sample.machine import is_software_rendered
from sample.telling import show_message

ENTRY = {"group": "tools", "en": "Change the graphics quality", "zh": "切换画质"}
EVERYWHERE = True  # also in the open world

HIGH, MEDIUM, LOW = range(3)

# the quality number for shaders, and the pipeline asset
LEVELS = (
    (1, "pipeline/Pipeline.json"),
    (2, "pipeline/NBRPRenderPipelineAsset_Mideum.json"),
    (3, "pipeline/NBRPRenderPipelineAsset_Low.json"),
)
SLOW_FRAME = 1 / 25  # the frame time in seconds from which a frame counts as slow
MAX_SLOW_TIME = 4  # the seconds of uninterrupted slow frames after which the level is lowered

# "slow_time" starts below zero to ignore the first seconds, in which the game is still loading.
state = {"level": LOW if is_software_rendered() else HIGH, "slow_time": -MAX_SLOW_TIME, "is_chosen": False}


def show():
    choose((state["level"] + 1) % len(LEVELS))
    show_message("Graphics quality: " + ("high", "medium", "low")[state["level"]])


def choose(level):
    """Sets a level and stops the automatic adjustment."""
    state["is_chosen"] = True
    set_level(level)


def set_level(level):
    quality, path = LEVELS[level]
    handle = AssetSystem.LoadAssetSync(path, NimbraRenderPipelineAsset)
    QualitySettingManager.Update(quality, handle.AssetObject)
    state.update(level=level, slow_time=0, handle=handle)


def tick(frame, now):
    if state["is_chosen"] or state["level"] == LOW:
        return
    state["slow_time"] = state["slow_time"] + frame if frame > SLOW_FRAME or state["slow_time"] < 0 else 0
    if state["slow_time"] > MAX_SLOW_TIME:
        set_level(state["level"] + 1)

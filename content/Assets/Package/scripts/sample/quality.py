"""Each time you choose this, the picture gets another quality: high, medium or low.

The client begins with the lowest where the processor draws, and otherwise with the highest. Until somebody chooses, it then becomes the best
that runs smoothly. The levels are pipeline assets in content/pipeline.
"""

from Ambrix.AssetBundles import AssetSystem
from NimbraRenderer import NimbraRenderPipelineAsset, QualitySettingManager

from sample.machine import is_drawn_by_processor
from sample.telling import tell

ENTRY = {"group": "tools", "en": "The next quality of the picture", "zh": "切换画质"}
EVERYWHERE = True  # also in the wide land

HIGH, MEDIUM, LOW = range(3)

# What shaders are told, and the pipeline.
LEVELS = (
    (1, "pipeline/Pipeline.json"),
    (2, "pipeline/NBRPRenderPipelineAsset_Mideum.json"),
    (3, "pipeline/NBRPRenderPipelineAsset_Low.json"),
)
SLOW = 1 / 25  # seconds for a frame
PATIENCE = 4  # seconds in which all frames are slow before the next lower level takes over

# The first seconds do not count: much is still being loaded.
shown = {"level": LOW if is_drawn_by_processor() else HIGH, "slow": -PATIENCE, "is_chosen": False}


def show():
    choose((shown["level"] + 1) % len(LEVELS))
    tell("The quality is now " + ("high", "medium", "low")[shown["level"]] + ".")


def choose(level):
    """Decides for good."""
    shown["is_chosen"] = True
    switch_to(level)


def switch_to(level):
    quality, path = LEVELS[level]
    handle = AssetSystem.LoadAssetSync(path, NimbraRenderPipelineAsset)
    QualitySettingManager.Update(quality, handle.AssetObject)
    shown.update(level=level, slow=0, handle=handle)


def tick(frame, now):
    if shown["is_chosen"] or shown["level"] == LOW:
        return
    shown["slow"] = shown["slow"] + frame if frame > SLOW or shown["slow"] < 0 else 0
    if shown["slow"] > PATIENCE:
        switch_to(shown["level"] + 1)

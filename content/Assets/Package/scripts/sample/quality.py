"""Chooses the quality of the picture that the machine can show: the lowest where the processor draws, and otherwise the best that runs
smoothly.

The levels are pipeline assets in content/pipeline. A script can choose one by itself with choose(LOW).
"""

from Ambrix.AssetBundles import AssetSystem
from Engine import DeviceInfo
from NimbraRenderer import NimbraRenderPipelineAsset, QualitySettingManager

HIGH, MEDIUM, LOW = range(3)

# What shaders are told, and the pipeline.
LEVELS = (
    (1, "pipeline/Pipeline.json"),
    (2, "pipeline/NBRPRenderPipelineAsset_Mideum.json"),
    (3, "pipeline/NBRPRenderPipelineAsset_Low.json"),
)
SLOW = 1 / 25  # seconds for a frame
PATIENCE = 4  # seconds in which frames are slow before the next lower level takes over

now_shown = {"level": HIGH, "slow": -PATIENCE}  # the first seconds do not count: much is still being loaded


def begin():
    if "llvmpipe" in DeviceInfo.get_graphicsDeviceName():
        choose(LOW)


def choose(level):
    quality, path = LEVELS[level]
    handle = AssetSystem.LoadAssetSync(path, NimbraRenderPipelineAsset)
    QualitySettingManager.Update(quality, handle.AssetObject)
    now_shown.update(level=level, slow=0, handle=handle)


def tick(frame, now):
    if now_shown["level"] == LOW:
        return
    now_shown["slow"] = now_shown["slow"] + frame if frame > SLOW or now_shown["slow"] < 0 else 0
    if now_shown["slow"] > PATIENCE:
        choose(now_shown["level"] + 1)

"""Where the processor draws the picture, it does without its two dearest effects, and shows many more frames for it."""

from Ambrix.AssetBundles import AssetSystem
from Engine import DeviceInfo
from Engine.Rendering import VolumeProfile
from NimbraRenderer import GTAO, TAA


def begin():
    if "llvmpipe" not in DeviceInfo.get_graphicsDeviceName():
        return
    look = AssetSystem.LoadAssetSync("sample/look.json", VolumeProfile).AssetObject
    for effect in look.components:
        if isinstance(effect, (GTAO, TAA)):
            effect.active = False

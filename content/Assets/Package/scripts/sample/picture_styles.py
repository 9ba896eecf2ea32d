"""Each click changes the style of the picture: warm, old, dreamy or dizzy.

A volume contains the effects of the style.
"""

from itertools import cycle

from Engine import Object, SceneObject
from Engine.Rendering import ChromaticAberration, ColorAdjustments, IrisBlur, RadialBlur, Vignette, Volume, WhiteBalance

from sample.messages import show_message

ENTRY = {"group": "tools", "en": "Change the picture style", "zh": "切换滤镜", "position": (-21, 8, -28), "rotation": (6, 45)}

# The effects of each style: the component type, the property and its value.
STYLES = {
    "Warm": [(WhiteBalance, "temperature", 25), (ColorAdjustments, "saturation", 15)],
    "Old": [(ColorAdjustments, "saturation", -90), (ColorAdjustments, "contrast", 25), (Vignette, "intensity", 0.5)],
    "Dreamy": [(IrisBlur, "BlurRadius", 2), (ColorAdjustments, "postExposure", 0.4)],
    "Dizzy": [(RadialBlur, "BlurRadius", 0.3), (ChromaticAberration, "intensity", 1)],
}

names = cycle(STYLES)
volumes = []


def show():
    leave()
    name = next(names)
    volume = SceneObject(name).AddComponent(Volume)
    volume.priority = 5  # above the scene's own volumes
    for effect, setting, value in STYLES[name]:
        getattr(volume.profile.Get(effect) or volume.profile.Add(effect, False), setting).Override(value)
    volumes.append(volume.sceneObject)
    show_message(name)


def leave():
    while volumes:
        Object.Destroy(volumes.pop())

"""Each time you choose this, the picture gets another look: warm, old, dreamy or dizzy.

A volume sets the effects of each.
"""

from itertools import cycle

from Engine import Object, SceneObject
from Engine.Rendering import ChromaticAberration, ColorAdjustments, IrisBlur, RadialBlur, Vignette, Volume, WhiteBalance

from sample.telling import tell

ENTRY = {"group": "tools", "en": "The next look of the picture", "zh": "切换滤镜", "place": (-21, 8, -28), "turn": (6, 45)}

# The effects, what each of them has to be set to, and how much.
LOOKS = {
    "Warm": [(WhiteBalance, "temperature", 25), (ColorAdjustments, "saturation", 15)],
    "Old": [(ColorAdjustments, "saturation", -90), (ColorAdjustments, "contrast", 25), (Vignette, "intensity", 0.5)],
    "Dreamy": [(IrisBlur, "BlurRadius", 2), (ColorAdjustments, "postExposure", 0.4)],
    "Dizzy": [(RadialBlur, "BlurRadius", 0.3), (ChromaticAberration, "intensity", 1)],
}

names = cycle(LOOKS)
volumes = []


def show():
    leave()
    name = next(names)
    volume = SceneObject(name).AddComponent(Volume)
    volume.priority = 5  # over what the scene itself has
    for effect, setting, value in LOOKS[name]:
        getattr(volume.profile.Get(effect) or volume.profile.Add(effect, False), setting).Override(value)
    volumes.append(volume.sceneObject)
    tell(name)


def leave():
    while volumes:
        Object.Destroy(volumes.pop())

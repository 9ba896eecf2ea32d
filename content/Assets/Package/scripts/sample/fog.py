"""F covers the land with fog, which lifts wherever you go. Another F takes it away."""

from Engine import Camera, Color, Object, SceneLook, SceneObject
from Engine.Rendering import Volume, WarFog
from VoskEngine import FogTextureData, SandboxFogComponent

from sample import cutin, day

ENTRY = {"group": "nature", "en": "A fog that lifts where one goes", "zh": "战争迷雾", "key": "F", "place": (14, 22, 0), "turn": (60, 30)}

CORNER, LENGTH = -200.0, 512.0  # metres
CELLS = 512  # along each side
FULL = 63
SIGHT = 16.0  # metres

land = None  # what has been seen of it, while there is fog
air = None  # how the fog looks
parts = []  # what makes the fog


def show():
    global land, air
    land = FogTextureData()
    count = CELLS * CELLS
    land.InitFogData(FULL, CORNER, CORNER, LENGTH, LENGTH, CELLS, CELLS, 0.6, bytes([FULL]) * count, bytes(count))
    land.SetGetTextureDelegate()

    walker = Camera.get_main().sceneObject.AddComponent(SandboxFogComponent)
    walker.fogTextureData, walker.radius, walker.distanceThreshold = land, SIGHT, 0.5
    walker.UpdateFogImmediate()

    sky = SceneObject("Fog").AddComponent(Volume)
    sky.priority = 2
    air = sky.profile.Add(WarFog, False)
    air.isActive.Override(True)
    air.fogTexture.Override(SceneObject.FindComponent(SceneLook).skybox.GetTexture("_CloudMap"))
    tint()
    parts.extend([walker, sky.sceneObject])


def tick(frame, now):
    if land:
        tint()
        # A story has a place of its own, where nobody has been.
        air.isActive.Override(not cutin.is_playing())


def tint():
    """It is as bright as the sky, and by night as blue."""
    light = day.brightness()
    red, green, blue = light**0.7, light**0.55, light**0.4
    air.color0.Override(Color(0.3 * red, 0.34 * green, 0.42 * blue))
    air.color1.Override(Color(0.8 * red, 0.83 * green, 0.86 * blue))


def leave():
    global land
    land.Release()
    land = None
    while parts:
        Object.Destroy(parts.pop())

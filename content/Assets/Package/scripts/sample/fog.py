"""Press F to cover the land with fog, which clears wherever you go. Press F again to remove it."""

from Engine import Camera, Color, Object, SceneLook, SceneObject
from Engine.Rendering import Volume, WarFog
from VoskEngine import FogTextureData, SandboxFogComponent

from sample import cutin, day

ENTRY = {
    "group": "nature",
    "en": "Fog that clears around you",
    "zh": "战争迷雾",
    "key": "F",
    "position": (14, 22, 0),
    "rotation": (60, 30),
}

CORNER, LENGTH = -200.0, 512.0  # meters
CELLS = 512  # cells per side
FULL_FOG = 63  # the value of a cell that is fully covered
SIGHT_RADIUS = 16.0  # meters

fog_map = None  # the explored cells, or None without fog
fog_settings = None  # the fog settings in the volume
created_objects = []  # the objects to destroy with the fog


def show():
    global fog_map, fog_settings
    fog_map = FogTextureData()
    count = CELLS * CELLS
    fog_map.InitFogData(FULL_FOG, CORNER, CORNER, LENGTH, LENGTH, CELLS, CELLS, 0.6, bytes([FULL_FOG]) * count, bytes(count))
    fog_map.SetGetTextureDelegate()

    explorer = Camera.get_main().sceneObject.AddComponent(SandboxFogComponent)
    explorer.fogTextureData, explorer.radius, explorer.distanceThreshold = fog_map, SIGHT_RADIUS, 0.5
    explorer.UpdateFogImmediate()

    volume = SceneObject("Fog").AddComponent(Volume)
    volume.priority = 2
    fog_settings = volume.profile.Add(WarFog, False)
    fog_settings.isActive.Override(True)
    fog_settings.fogTexture.Override(SceneObject.FindComponent(SceneLook).skybox.GetTexture("_CloudMap"))
    update_color()
    created_objects.extend([explorer, volume.sceneObject])


def tick(frame, now):
    if fog_map:
        update_color()
        # The fire scene is far from the village, where nothing is explored.
        fog_settings.isActive.Override(not cutin.is_playing())


def update_color():
    """Adapts the fog color to the brightness of the sky; at night it is bluish."""
    brightness = day.brightness()
    red, green, blue = brightness**0.7, brightness**0.55, brightness**0.4
    fog_settings.color0.Override(Color(0.3 * red, 0.34 * green, 0.42 * blue))
    fog_settings.color1.Override(Color(0.8 * red, 0.83 * green, 0.86 * blue))


def leave():
    global fog_map
    fog_map.Release()
    fog_map = None
    while created_objects:
        Object.Destroy(created_objects.pop())

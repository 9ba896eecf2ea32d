"""Press R to change the weather: first mist, then rain, then a clear sky."""

from random import random, seed

from AK.Wwise import WwiseAudioManager
from Engine import Bounds, Camera, Color, Material, Mesh, MeshFilter, MeshRenderer, SceneObject, Shader, Vector2
from Engine.Rendering import Volume
from NimbraRenderer import SceneWeather
from vosk_math import Vector3

from sample import day

ENTRY = {"group": "nature", "en": "Change the weather", "zh": "阴晴变化", "key": "R"}
EVERYWHERE = True  # also in the open world

# The density of the fog, its decrease with height, the amount of rain and the fraction of sunlight that the clouds block.
CLEAR, MIST, RAIN = (0, 0.05, 0, 0), (0.012, 0.07, 0, 0.25), (0.004, 0.012, 1, 0.85)
SKIES = [CLEAR, MIST, RAIN]
TRANSITION_TIME = 4  # the duration of a change in seconds
DROPS = 5000

transition = {"sky": 0, "progress": 1, "start": CLEAR}
objects = {}


def show():
    transition["start"] = get_current_sky()
    transition["sky"], transition["progress"] = (transition["sky"] + 1) % len(SKIES), 0


def tick(frame, now):
    if transition["progress"] < 1:
        transition["progress"] = min(1, transition["progress"] + frame / TRANSITION_TIME)
        set_weather(get_current_sky())
    elif objects:
        update_fog_color()
        follow_camera()


def get_current_sky():
    progress, target = transition["progress"], SKIES[transition["sky"]]
    return tuple(a + (b - a) * progress for a, b in zip(transition["start"], target))


def set_weather(sky):
    """Applies weather values, such as RAIN."""
    if not objects:
        volume = SceneObject("Weather").AddComponent(Volume)
        volume.priority = 1  # above the volumes of the scenes
        objects["weather"] = volume.profile.Add(SceneWeather, False)
        objects["weather"].SetAllOverridesTo(False)  # The scene sets the cloud shadows.
        objects["rain"] = create_rain(volume.transform)
    fog, falloff, rain, day.clouds = sky
    weather = objects["weather"]
    weather.isActive.Override(True)
    weather.fogDepthDensity.Override(fog)
    weather.fogHeightDensity.Override(falloff)
    weather.fogHeightStart.Override(2)
    weather.fogDepthStart.Override(5 if fog else 10000)  # The fog then starts behind all objects.
    weather.precipitation.Override(rain)
    weather.windSpeed.Override(0.35 + 0.35 * rain)
    if objects["rain"].activeSelf != (rain > 0.3):
        objects["rain"].SetActive(rain > 0.3)
        WwiseAudioManager.get_Instance().PlaySound("AMB_Rain" if rain > 0.3 else "AMB_Rain_End", None, 0, 0, None)
    day.set_hour(day.clock["hour"])
    update_fog_color()
    follow_camera()


def update_fog_color():
    """Adapts the fog color to the brightness of the sky; at night it is bluish."""
    brightness, scale = day.brightness(), 1 - 0.35 * day.clouds
    red, green, blue = 0.74 * brightness**0.6, 0.8 * brightness**0.4, 0.86 * brightness**0.3
    objects["weather"].fogColor.Override(Color(scale * red, scale * green, scale * blue))


def follow_camera():
    """Moves the rain to the current camera. The shader places the drops around that position."""
    objects["rain"].transform.position = Camera.get_main().transform.position


def create_rain(weather):
    seed(1)
    vertices, uvs, triangles = [], [], []
    for i in range(DROPS):
        vertices += [Vector3(random(), random(), random())] * 4
        uvs += [Vector2(0, 0), Vector2(1, 0), Vector2(1, 1), Vector2(0, 1)]
        triangles += [4 * i, 4 * i + 1, 4 * i + 2, 4 * i, 4 * i + 2, 4 * i + 3]
    mesh = Mesh()
    mesh.vertices, mesh.uv, mesh.triangles = vertices, uvs, triangles
    mesh.bounds = Bounds(Vector3(0, 0, 0), Vector3(40, 40, 40))
    rain = SceneObject("Rain")
    rain.SetActive(False)
    rain.transform.SetParent(weather)
    rain.AddComponent(MeshFilter).sharedMesh = mesh
    rain.AddComponent(MeshRenderer).sharedMaterial = Material(Shader.Find("Objects/Rain"))
    return rain

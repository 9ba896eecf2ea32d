"""R changes the weather: to mist, then to rain, then to a clear sky again."""

from random import random, seed

from AK.Wwise import WwiseAudioManager
from Engine import Bounds, Camera, Color, Material, Mesh, MeshFilter, MeshRenderer, SceneObject, Shader, Vector2
from Engine.Rendering import Volume
from NimbraRenderer import SceneWeather
from vosk_math import Vector3

from sample import day

ENTRY = {"group": "nature", "en": "Another weather", "zh": "阴晴变化", "key": "R"}
EVERYWHERE = True  # also in the wide land

# How thick the fog is, how fast it thins out with the height, how much rain falls, and how much light the clouds keep.
CLEAR, MIST, RAIN = (0, 0.05, 0, 0), (0.012, 0.07, 0, 0.25), (0.004, 0.012, 1, 0.85)
SKIES = [CLEAR, MIST, RAIN]
SECONDS = 4  # from one to the next
DROPS = 5000

now_is = {"sky": 0, "share": 1, "from": CLEAR}
things = {}


def show():
    now_is["from"] = mixed()
    now_is["sky"], now_is["share"] = (now_is["sky"] + 1) % len(SKIES), 0


def tick(frame, now):
    if now_is["share"] < 1:
        now_is["share"] = min(1, now_is["share"] + frame / SECONDS)
        make(mixed())
    elif things:
        tint()
        follow()


def mixed():
    share, goal = now_is["share"], SKIES[now_is["sky"]]
    return tuple(a + (b - a) * share for a, b in zip(now_is["from"], goal))


def make(sky):
    """Makes any weather, such as RAIN."""
    if not things:
        volume = SceneObject("Weather").AddComponent(Volume)
        volume.priority = 1  # over the look of whichever scene the player comes to
        things["weather"] = volume.profile.Add(SceneWeather, False)
        things["weather"].SetAllOverridesTo(False)  # the shadows of clouds are the scene's own
        things["rain"] = make_rain(volume.transform)
    fog, thins, rain, day.clouds = sky
    weather = things["weather"]
    weather.isActive.Override(True)
    weather.fogDepthDensity.Override(fog)
    weather.fogHeightDensity.Override(thins)
    weather.fogHeightStart.Override(2)
    weather.fogDepthStart.Override(5 if fog else 10000)  # the latter is behind everything
    weather.precipitation.Override(rain)
    weather.windSpeed.Override(0.35 + 0.35 * rain)
    if things["rain"].activeSelf != (rain > 0.3):
        things["rain"].SetActive(rain > 0.3)
        WwiseAudioManager.get_Instance().PlaySound("AMB_Rain" if rain > 0.3 else "AMB_Rain_End", None, 0, 0, None)
    day.make(day.clock["hour"])
    tint()
    follow()


def tint():
    """Fog is as bright as the sky, and by night as blue."""
    light, left = day.brightness(), 1 - 0.35 * day.clouds
    things["weather"].fogColor.Override(Color(0.74 * left * light**0.6, 0.8 * left * light**0.4, 0.86 * left * light**0.3))


def follow():
    """The drops fall around whichever camera shows the scene; their object is only looked for there."""
    things["rain"].transform.position = Camera.get_main().transform.position


def make_rain(weather):
    seed(1)
    drops, corners, sides = [], [], []
    for i in range(DROPS):
        drops += [Vector3(random(), random(), random())] * 4
        corners += [Vector2(0, 0), Vector2(1, 0), Vector2(1, 1), Vector2(0, 1)]
        sides += [4 * i, 4 * i + 1, 4 * i + 2, 4 * i, 4 * i + 2, 4 * i + 3]
    mesh = Mesh()
    mesh.vertices, mesh.uv, mesh.triangles = drops, corners, sides
    mesh.bounds = Bounds(Vector3(0, 0, 0), Vector3(40, 40, 40))
    rain = SceneObject("Rain")
    rain.SetActive(False)
    rain.transform.SetParent(weather)
    rain.AddComponent(MeshFilter).sharedMesh = mesh
    rain.AddComponent(MeshRenderer).sharedMaterial = Material(Shader.Find("Objects/Rain"))
    return rain

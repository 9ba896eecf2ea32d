"""The time runs on whenever N is pressed: from the morning to the evening, to the night, to the dawn, when mist lies in the valley, and to
the next morning.

The client knows no hours. A volume says where the light of the sun or the moon comes from, and what sky, clouds, haze and things look like
follows from that.
"""

from math import asin, atan2, cos, degrees, pi, radians, sin

from Engine import Color, ReflectionProbe, SceneObject
from Engine.Rendering import Volume
from NimbraRenderer import ExponentialHeightFog, SceneDaytime, SceneSetting, SceneWater, SkyAtmosphere
from vosk_math import Vector3

from sample import night

ENTRY = {"group": "nature", "en": "The next hours", "zh": "晨昏流转", "key": "N"}
EVERYWHERE = True  # also in the wide land

DAWN, MORNING, EVENING, MIDNIGHT = 5.8, 8.4, 18.6, 23.5
STOPS = {DAWN: MORNING, MORNING: EVENING, EVENING: MIDNIGHT, MIDNIGHT: DAWN}
SPEED = 2.5  # hours in a second, while the time runs

SUNLIGHT, MOONLIGHT = 2.6, 0.4
MOONRISE = -6  # how high the sun is when the moon takes over

MIST = 0.05  # the share of light that is lost on ten metres

clock = {"hour": MORNING, "goal": MORNING}
clouds = 0  # the share of the light that they keep: see weather.py
parts = {}


def begin():
    # Things reflect this sky, which is always that of the hour.
    SceneObject.Find("Look").GetComponent(ReflectionProbe).enabled = False
    day = SceneObject("Day").AddComponent(Volume)
    day.priority = 1
    for kind in SceneSetting, SceneDaytime, SceneWater, SkyAtmosphere, ExponentialHeightFog:
        parts[kind] = day.profile.Add(kind, False)
    parts[SceneSetting].SetAllOverridesTo(False)  # all but the shadows is the scene's own
    parts[SceneDaytime].isActive.Override(True)
    parts[SceneWater].isActive.Override(True)
    parts[SkyAtmosphere].Enable.Override(True)
    parts[SkyAtmosphere].AerialPerspectiveStartDepth.Override(0.001)  # the haze begins before the eye
    lay_mist(parts[ExponentialHeightFog])
    make(MORNING)


def show():
    clock["goal"] = STOPS[clock["goal"]]


def tick(frame, now):
    left = (clock["goal"] - clock["hour"]) % 24
    if left:
        make(clock["goal"] if left <= SPEED * frame else clock["hour"] + SPEED * frame)


def make(hour):
    """Makes it any hour, 0 to 24."""
    clock["hour"] = hour = hour % 24
    height, heading = path(hour)
    sun = height > MOONRISE
    # A full moon stands where the sun stood 12 hours ago.
    if sun:
        light, colour, disc = SUNLIGHT, Color.get_white(), 1
        # Eyes get used to the dusk, whose sky is all the light there is until the moon takes over.
        glow = 0.28 * 2 ** max(0, 2.3 - (0.5 if height > 0 else 1.1) * height)
        # It turns blue until then, or it would change its colour at once.
        blue = max(0, min(1, (1 - height) / (1 - MOONRISE)))
    else:
        strength = min(1, 0.8 + (MOONRISE - height) / 20)
        light, colour, disc = MOONLIGHT, Color(0.78 * strength, 0.87 * strength, strength), 2e-4
        glow, blue = 0.32 * 2 ** max(0, 0.15 * (18 + height)), 0
        height, heading = path(hour + 12)

    # Clouds take light from the sun, but the sky stays as bright. By night it gets brighter, or the land would be black.
    through = (1 - clouds) ** 0.7
    light, glow = max(0.1, light * (through if sun else through**0.5)), glow / through
    daytime, sky = parts[SceneDaytime], parts[SkyAtmosphere]
    daytime.sunIntensity.Override(light)
    # Clouds send it from all sides, and by night eyes find their way in the shadows, too.
    parts[SceneSetting].realtimeShadowIntensity.Override((1 if sun else 0.5) * (1 - clouds))
    daytime.sunColor.Override(colour)
    up, around = radians(height), radians(heading)
    way = Vector3(sin(around) * cos(up), -sin(up), cos(around) * cos(up))
    daytime.sunDirection.Override(way)
    parts[SceneWater].sunDirection.Override(way * -1)
    bright = brightness()
    daytime.skyColor.Override(Color(0.58 * bright, 0.7 * bright, 0.88 * bright))
    sky.SkyLuminanceFactor.Override(Color(glow * 0.35**blue, glow * 1.1**blue, 1.1 * glow * 2**blue))
    sky.AtmosphereSunDiskColorScale.Override(Color(disc, disc, disc))
    sky.LightSourceAngle.Override(0.8 if sun else 1.6)

    # It rises in the second half of the night, and the sun dissolves it.
    mist = max(0, min(1, (hour - 2) / 2, (MORNING - hour) / 2))
    fog = parts[ExponentialHeightFog]
    fog.Enable.Override(mist > 0)
    fog.FogIntensity.Override(MIST * mist)
    parts["light in the mist"].weight = mist

    dark = not sun or height < 8
    daytime.emissionBuilding.Override(1 if dark else 0)
    night.light_up(dark)


def lay_mist(fog):
    """Where the picture's quality allows it, lamps and the sun shine in the mist near the eye, and the lake has more of it."""
    light = SceneObject("Light in the mist").AddComponent(Volume)
    light.priority = 2
    parts["light in the mist"] = light  # comes and goes by its weight
    near = light.profile.Add(ExponentialHeightFog, False)
    near.SetAllOverridesTo(False)
    near.VolumetricFog.Override(True)
    fog.FogHeight.Override(11)
    fog.FogHeightFallOff.Override(1.3)
    fog.DirectionalInscatteringColor.Override(Color(0.5, 0.5, 0.5))
    fog.DirectionalInscatteringStartDistance.Override(10)
    fog.ViewDistance.Override(100)


def is_night():
    """The moon shines."""
    return path(clock["hour"])[0] <= MOONRISE


def brightness():
    """How bright the sky is to the eye, 0 to 1."""
    return max(0.12, min(1, (path(clock["hour"])[0] + 7) / 25))


def path(hour):
    """How high the sun is, and where its light goes, in degrees: a day in spring, halfway to the pole."""
    turn = (hour - 12) * pi / 12
    return degrees(asin(0.198 + 0.621 * cos(turn))), 133.5 + degrees(atan2(sin(turn), 0.766 * cos(turn) - 0.172))

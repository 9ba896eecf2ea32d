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
MOONRISE = -5  # the height of the sun in degrees at which the moon replaces it

# The brightness of the sky by the height of the sun or the moon in degrees: red, green and blue, as powers of 2. Eyes get used to the dusk,
# in which the sky is the only light on shaded slopes. Where the tables meet, at moonrise, land and sky look alike under both lights.
SUNLIT_SKY = (
    (-5, 7.6, 8.85, 9.1),
    (-2, 4.6, 5.8, 6.2),
    (0, 3.4, 4.05, 4.55),
    (2, 2.35, 2.75, 3.1),
    (6, 1.45, 1.7, 1.85),
    (12, 0.9, 1.1, 1.3),
    (20, 0.5, 0.5, 0.65),
    (34, 0, 0, 0.15),
)
MOONLIT_SKY = (
    (5, 2.8, 4, 4.8),
    (11, 2, 2.8, 3.5),
    (15, 1.6, 2.1, 2.6),
    (20, 1.25, 1.5, 1.9),
    (25, 1.15, 1.35, 1.65),
)
DAYLIGHT = 0.28  # the brightness for a power of 0

MIST = 0.03  # the share of light that is lost on ten metres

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
    if sun:
        light, colour, disc = SUNLIGHT, Color.get_white(), 1
    else:
        light, colour, disc = MOONLIGHT, Color(0.78, 0.87, 1), 2e-4
        height, heading = -height, heading + 180  # a full moon is opposite the sun
    glow = [DAYLIGHT * 2**power for power in interpolate(SUNLIT_SKY if sun else MOONLIT_SKY, height)]

    # Clouds spread the light that they take from the sun. The lower the sun, the less of it lands on level ground without them.
    through = (1 - clouds) ** 0.35
    light = max(0.1, light * through)
    glow = [share / through ** (1 + 0.8 * max(0, min(1, height / 34))) for share in glow]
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
    sky.SkyLuminanceFactor.Override(Color(*glow))
    sky.AtmosphereSunDiskColorScale.Override(Color(disc, disc, disc))
    sky.LightSourceAngle.Override(0.8 if sun else 1.6)

    # It rises in the second half of the night, and the sun dissolves it.
    mist = max(0, min(1, (hour - 2) / 2, (MORNING - hour) / 2))
    fog = parts[ExponentialHeightFog]
    fog.Enable.Override(mist > 0)
    fog.FogIntensity.Override(MIST * mist)
    parts["light in the mist"].weight = mist

    dark = path(hour)[0] < 8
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


def interpolate(rows, key):
    """Returns the values between two rows of a table, whose first column is the key."""
    key = max(rows[0][0], min(rows[-1][0], key))
    for low, high in zip(rows, rows[1:]):
        if key <= high[0]:
            share = (key - low[0]) / (high[0] - low[0])
            return [a + (b - a) * share for a, b in zip(low[1:], high[1:])]

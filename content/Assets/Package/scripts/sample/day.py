"""Press N to move the time forward: from morning to evening, night, dawn with mist in the valley, and the next morning.

The client itself has no time of day. This script sets the direction and the color of the sun or the moon in a volume, and the
sky, the clouds, the haze and the light in the scene follow from these.
"""

from math import asin, atan2, cos, degrees, pi, radians, sin

from Engine import Color, ReflectionProbe, SceneObject
from Engine.Rendering import Volume
from NimbraRenderer import ExponentialHeightFog, SceneDaytime, SceneSetting, SceneWater, SkyAtmosphere
from vosk_math import Vector3

from sample import night

ENTRY = {"group": "nature", "en": "The next hours", "zh": "晨昏流转", "key": "N"}
EVERYWHERE = True  # also in the open world

DAWN, MORNING, EVENING, MIDNIGHT = 5.8, 8.4, 18.6, 23.5
NEXT_TIMES = {DAWN: MORNING, MORNING: EVENING, EVENING: MIDNIGHT, MIDNIGHT: DAWN}
SPEED = 2.5  # hours per second while the time moves forward

SUNLIGHT, MOONLIGHT = 2.6, 0.4
MOONRISE = -5  # the elevation of the sun in degrees at which the moon replaces it

# The sky brightness by the elevation of the sun or the moon in degrees: red, green and blue, as exponents of 2. The values rise
# at dusk, as eyes adapt to the dark and only the sky lights shaded slopes. Both tables give the same look at moonrise, where
# they meet.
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
DAYLIGHT = 0.28  # the brightness for an exponent of 0

MIST = 0.03  # the fraction of light that the mist absorbs over ten meters

clock = {"hour": MORNING, "target": MORNING}  # the time moves from "hour" to "target"
clouds = 0  # the fraction of sunlight that the clouds block: see weather.py
components = {}  # the volume components by their types


def begin():
    # The reflections must show the sky of the current hour, not the baked one.
    SceneObject.Find("Look").GetComponent(ReflectionProbe).enabled = False
    day = SceneObject("Day").AddComponent(Volume)
    day.priority = 1
    for component_type in SceneSetting, SceneDaytime, SceneWater, SkyAtmosphere, ExponentialHeightFog:
        components[component_type] = day.profile.Add(component_type, False)
    components[SceneSetting].SetAllOverridesTo(False)  # The scene sets everything except the shadow strength.
    components[SceneDaytime].isActive.Override(True)
    components[SceneWater].isActive.Override(True)
    components[SkyAtmosphere].Enable.Override(True)
    components[SkyAtmosphere].AerialPerspectiveStartDepth.Override(0.001)  # The haze starts at the camera.
    set_up_mist(components[ExponentialHeightFog])
    set_hour(MORNING)


def show():
    clock["target"] = NEXT_TIMES[clock["target"]]


def tick(frame, now):
    remaining = (clock["target"] - clock["hour"]) % 24
    if remaining:
        set_hour(clock["target"] if remaining <= SPEED * frame else clock["hour"] + SPEED * frame)


def set_hour(hour):
    """Sets the time of day, from 0 to 24."""
    clock["hour"] = hour = hour % 24
    elevation, heading = get_sun_position(hour)
    is_sun_up = elevation > MOONRISE
    if is_sun_up:
        light_intensity, color, disc_brightness = SUNLIGHT, Color.get_white(), 1
    else:
        light_intensity, color, disc_brightness = MOONLIGHT, Color(0.78, 0.87, 1), 2e-4
        elevation, heading = -elevation, heading + 180  # The moon is full and therefore opposite the sun.
    sky_glow = [DAYLIGHT * 2**power for power in interpolate(SUNLIT_SKY if is_sun_up else MOONLIT_SKY, elevation)]

    # Clouds scatter sunlight to all sides. The lower the sun is, the less light reaches level ground without them.
    cloud_factor = (1 - clouds) ** 0.35
    light_intensity = max(0.1, light_intensity * cloud_factor)
    sky_glow = [value / cloud_factor ** (1 + 0.8 * max(0, min(1, elevation / 34))) for value in sky_glow]
    daytime, sky = components[SceneDaytime], components[SkyAtmosphere]
    daytime.sunIntensity.Override(light_intensity)
    # Shadows are weak under clouds, and at night they are half as dark so that players can see.
    components[SceneSetting].realtimeShadowIntensity.Override((1 if is_sun_up else 0.5) * (1 - clouds))
    daytime.sunColor.Override(color)
    pitch, yaw = radians(elevation), radians(heading)
    direction = Vector3(sin(yaw) * cos(pitch), -sin(pitch), cos(yaw) * cos(pitch))
    daytime.sunDirection.Override(direction)
    components[SceneWater].sunDirection.Override(direction * -1)
    sky_brightness = brightness()
    daytime.skyColor.Override(Color(0.58 * sky_brightness, 0.7 * sky_brightness, 0.88 * sky_brightness))
    sky.SkyLuminanceFactor.Override(Color(*sky_glow))
    sky.AtmosphereSunDiskColorScale.Override(Color(disc_brightness, disc_brightness, disc_brightness))
    sky.LightSourceAngle.Override(0.8 if is_sun_up else 1.6)

    # Mist rises in the second half of the night and disappears after sunrise.
    mist = max(0, min(1, (hour - 2) / 2, (MORNING - hour) / 2))
    fog = components[ExponentialHeightFog]
    fog.Enable.Override(mist > 0)
    fog.FogIntensity.Override(MIST * mist)
    components["lit mist"].weight = mist

    is_dark = get_sun_position(hour)[0] < 8
    daytime.emissionBuilding.Override(1 if is_dark else 0)
    night.set_lamps(is_dark)


def set_up_mist(fog):
    """Sets up the mist. Nearby mist is lit by the sun and the lamps if the quality level supports volumetric fog."""
    volume = SceneObject("Lit Mist").AddComponent(Volume)
    volume.priority = 2
    components["lit mist"] = volume  # Its weight follows the mist.
    near_fog = volume.profile.Add(ExponentialHeightFog, False)
    near_fog.SetAllOverridesTo(False)
    near_fog.VolumetricFog.Override(True)
    fog.FogHeight.Override(11)
    fog.FogHeightFallOff.Override(1.3)
    fog.DirectionalInscatteringColor.Override(Color(0.5, 0.5, 0.5))
    fog.DirectionalInscatteringStartDistance.Override(10)
    fog.ViewDistance.Override(100)


def is_night():
    """Returns whether the moon shines."""
    return get_sun_position(clock["hour"])[0] <= MOONRISE


def brightness():
    """Returns the perceived brightness of the sky, from 0 to 1."""
    return max(0.12, min(1, (get_sun_position(clock["hour"])[0] + 7) / 25))


def get_sun_position(hour):
    """Returns the elevation of the sun and the heading of its light in degrees, for a spring day at 45 degrees of latitude."""
    angle = (hour - 12) * pi / 12
    return degrees(asin(0.198 + 0.621 * cos(angle))), 133.5 + degrees(atan2(sin(angle), 0.766 * cos(angle) - 0.172))


def interpolate(rows, key):
    """Returns the interpolated values of a table row. The first column of the table is the key."""
    key = max(rows[0][0], min(rows[-1][0], key))
    for low, high in zip(rows, rows[1:]):
        if key <= high[0]:
            value = (key - low[0]) / (high[0] - low[0])
            return [a + (b - a) * value for a, b in zip(low[1:], high[1:])]

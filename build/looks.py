"""Looks at all that the sample shows, so that the driver has compiled what draws it before somebody plays.

./play has several clients run this at once after the first build. Each of them takes its share, as LOOKS says: 0/4 is the first of
four.
"""

import os

import stores  # only then the sample is found
import sample
from Ambrix import LogicConfig
from Engine import Application, Camera, Screen, Time
from vosk_math import Vector3

GROUPS = "people", "nature", "stories"
LEFT_OUT = "far_shore", "wide_land"  # downloads, and another land
STAY = 25  # frames at each place

share, shares = map(int, os.environ["LOOKS"].split("/"))
steps = None


def look():
    """Each yield lets some frames pass."""
    from sample import day, machine, offers, weather

    if not machine.is_drawn_by_processor():
        return  # others compile quickly, and beside the game
    Time.set_timeScale(6)
    yield STAY
    hours = [lambda hour=hour: day.make(hour) for hour in day.STOPS]
    skies = [lambda sky=sky: weather.make(sky) for sky in weather.SKIES]
    sights = [script for script in offers.offers() if script.ENTRY["group"] in GROUPS and script.__name__[7:] not in LEFT_OUT]
    for sight in (hours + skies + sights)[share::shares]:
        if sight in sights:
            camera = Camera.get_main().transform
            if "place" in sight.ENTRY:
                camera.position, camera.eulerAngles = Vector3(*sight.ENTRY["place"]), Vector3(*sight.ENTRY["turn"], 0)
            offers.start(sight)
            yield STAY
            offers.stop(sight)
        else:
            sight()
            yield STAY


def tick(*times):
    global steps, left
    sample.tick(*times)
    if not sample.scripts:
        return
    if not steps:
        Screen.SetResolution(320, 180, False)
        steps, left = look(), 1
    left -= 1
    if not left:
        left = next(steps, None)
        if not left:
            Application.Quit()


LogicConfig.set_LogicTick(tick)

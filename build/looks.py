"""Looks at all that the sample shows, at each quality of the picture, and ends. ./play runs it beside the first game."""

import StartGame  # the game as ever
import sample
from Ambrix import LogicConfig
from Engine import Application, Camera, Screen, Time
from vosk_math import Vector3

GROUPS = "people", "nature", "stories"
LEFT_OUT = "sample.far_shore", "sample.wide_land"  # downloads, and the other land
STAY = 6  # frames
STAY_IN_LAND = 55  # until its ground is painted
COMPANY = 4  # things that are seen at once

steps = None


def look():
    """Each yield lets some frames pass."""
    from sample import day, machine, offers, quality, weather, wide_land

    if not machine.is_drawn_by_processor():
        return
    Screen.SetResolution(320, 180, False)
    Time.set_timeScale(6)
    sights = [s for s in offers.offers() if s.ENTRY["group"] in GROUPS and s.__name__ not in LEFT_OUT]
    camera = Camera.get_main().transform
    for level in quality.LOW, quality.MEDIUM, quality.HIGH:
        quality.choose(level)
        for make, air in [(day.make, hour) for hour in day.STOPS] + [(weather.make, sky) for sky in weather.SKIES]:
            make(air)
            yield STAY
        for number, sight in enumerate(sights + [None] * COMPANY):
            if sight:
                if "place" in sight.ENTRY:
                    camera.position, camera.eulerAngles = Vector3(*sight.ENTRY["place"]), Vector3(*sight.ENTRY["turn"], 0)
                offers.start(sight)
            if number >= COMPANY:
                offers.stop(sights[number - COMPANY])
            yield STAY
        offers.start(wide_land)
        yield STAY_IN_LAND
        offers.stop(wide_land)
        yield STAY


def tick(*times):
    global steps, left
    sample.tick(*times)
    if not sample.scripts:
        return
    if not steps:
        steps, left = look(), 1
    left -= 1
    if not left:
        left = next(steps, None)
    if not left:
        Application.Quit()


LogicConfig.set_LogicTick(tick)

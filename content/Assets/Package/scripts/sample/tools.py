"""Tools for whoever works on the game. F3 shows figures on the screen, F4 begins and ends a recording of what frames do.

Others can ask where a balloon is, see utils/http_extend.py, or look into the game from a desk: both only when the settings allow it.
"""

from Engine import Input, KeyCode
from VoskEngine import AutoPerf, PerfStat, PluginManager

from sample.balloons import balloons
from utils.http_extend import answer

shows_figures = False


def begin():
    answer("where is balloon", where_is_balloon)
    PluginManager.PellixStart()


def tick(frame, now):
    global shows_figures
    if Input.GetKeyDown(KeyCode.F3):
        shows_figures = not shows_figures
        PerfStat.GetInstance().enabled = shows_figures
    if Input.GetKeyDown(KeyCode.F4):
        AutoPerf.ToggleAutoProfile()


def where_is_balloon(number):
    if not number.isdigit() or not 0 < int(number) <= len(balloons):
        return "There are balloons 1 to {}.".format(len(balloons))
    place = balloons[int(number) - 1].body.transform.position
    return "{:.2f} {:.2f} {:.2f}".format(place.x, place.y, place.z)

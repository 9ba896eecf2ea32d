"""F3 shows how fast the game runs, and what it needs.

Others can ask the game where a balloon is, see utils/http_extend.py, or look into it from a desk: both only when the settings allow it.
"""

from VoskEngine import PerfStat, PluginManager

from sample.balloons import balloons
from utils.http_extend import answer

ENTRY = {"group": "tools", "en": "How fast it runs", "zh": "运行速度", "key": "F3"}
EVERYWHERE = True  # also in the wide land


def begin():
    answer("where is balloon", where_is_balloon)
    PluginManager.PellixStart()


def show():
    PerfStat.GetInstance().enabled = True


def leave():
    PerfStat.GetInstance().enabled = False


def where_is_balloon(number):
    if not number.isdigit() or not 0 < int(number) <= len(balloons):
        return "There are balloons 1 to {}.".format(len(balloons))
    place = balloons[int(number) - 1][0].position
    return "{:.2f} {:.2f} {:.2f}".format(place.x, place.y, place.z)

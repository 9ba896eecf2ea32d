"""Press F3 to see how fast the game runs and which resources it uses.

Developer tools can also request the position of a balloon (see utils/http_extend.py) or connect to a remote console, if the
settings allow it.
"""

from VoskEngine import PerfStat, PluginManager

from sample.balloons import balloons
from utils.http_extend import add_answer

ENTRY = {"group": "tools", "en": "Show the performance", "zh": "运行速度", "key": "F3"}
EVERYWHERE = True  # also in the open world


def begin():
    add_answer("where is balloon", where_is_balloon)
    PluginManager.PellixStart()


def show():
    PerfStat.GetInstance().enabled = True


def leave():
    PerfStat.GetInstance().enabled = False


def where_is_balloon(number):
    if not number.isdigit() or not 0 < int(number) <= len(balloons):
        return "Unknown balloon. Use a number from 1 to {}.".format(len(balloons))
    position = balloons[int(number) - 1][0].position
    return "{:.2f} {:.2f} {:.2f}".format(position.x, position.y, position.z)

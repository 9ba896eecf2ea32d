"""Where is the player? A desktop does not know: the setting "location.place" can tell it."""

from QSDK import Location

from sample.telling import tell

ENTRY = {"group": "services", "en": "Where is the player?", "zh": "玩家在哪里"}


def show():
    Location.get_Service().FetchLocationInfoByIp(answer)


def answer(result, place):
    tell("Nobody knows where you are." if result.Error else f"You are in {place.City}, {place.Country}.")

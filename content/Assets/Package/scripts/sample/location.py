"""Tells where you are. A desktop does not know that: write your place into the setting "location.place"."""

from QSDK import Location

from sample.telling import tell

ENTRY = {"group": "services", "en": "Where is the player?", "zh": "玩家在哪里"}


def show():
    Location.get_Service().FetchLocationInfoByIp(answer)


def answer(result, place):
    tell("Your location is not available." if result.Error else f"You are in {place.City}, {place.Country}.")

"""Shows where you are. A desktop computer does not know its location, so enter it in the setting "location.place"."""

from QSDK import Location

from sample.telling import show_message

ENTRY = {"group": "services", "en": "Where am I?", "zh": "我在哪里"}


def show():
    Location.get_Service().FetchLocationInfoByIp(show_location)


def show_location(result, location):
    show_message("Your location is not available." if result.Error else f"You are in {location.City}, {location.Country}.")

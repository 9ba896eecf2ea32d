"""In three seconds a notification appears on your desktop."""

from QSDK import Push, PushContent, RepeatNotification

from sample.telling import tell

ENTRY = {"group": "services", "en": "A notification", "zh": "桌面通知"}


def show():
    content = PushContent("Vosk", "The ferry leaves in ten minutes.")
    content.Identifier = "ferry"  # another one of that name takes its place
    soon = RepeatNotification.CreateIntervalRepeat(content, 3, False)
    Push.get_Service().SendNotification(soon, lambda result, name: result.Error and tell("No notification: " + result.Message))

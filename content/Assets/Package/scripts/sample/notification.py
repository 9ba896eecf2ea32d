"""A notification appears on your desktop in three seconds."""

from QSDK import Push, PushContent, RepeatNotification

from sample.telling import show_message

ENTRY = {"group": "services", "en": "A notification", "zh": "桌面通知"}


def show():
    content = PushContent("Vosk", "The ferry leaves in ten minutes.")
    content.Identifier = "ferry"  # A new notification with this identifier replaces the old one.
    notification = RepeatNotification.CreateIntervalRepeat(content, 3, False)
    Push.get_Service().SendNotification(notification, on_sent)


def on_sent(result, name):
    if result.Error:
        show_message("The notification cannot be shown: " + result.Message)

"""Plays sounds for the client."""

from AK.Wwise import WwiseAudioManager


def DistachPlayDialogEvent(event):
    """The client calls this function when a timeline reaches a spoken line. The argument is the name of the sound event."""
    WwiseAudioManager.get_Instance().PlayVoice(event, None, 0, None, 0)

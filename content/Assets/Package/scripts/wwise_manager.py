"""Sounds that the client asks scripts for."""

from AK.Wwise import WwiseAudioManager


def DistachPlayDialogEvent(event):
    """The client calls this when a timeline comes to a line that somebody speaks, with the name of its sound."""
    WwiseAudioManager.get_Instance().PlayVoice(event, None, 0, None, 0)

"""The dialogue lines of timelines."""

lines = []  # the start, the end and the text of each line of the current timeline, in seconds


def ShowTimelineDialogue(starts, durations, texts):
    """The client calls this function when a timeline with dialogue starts."""
    lines[:] = [(start, start + duration, text) for start, duration, text in zip(starts, durations, texts)]


def line_at(time):
    """Returns the line that is spoken at that second of the timeline, or an empty string."""
    return next((text for start, end, text in lines if start <= time < end), "")

"""The lines that people say in timelines."""

lines = []  # of the timeline that has begun last: when each begins and ends, in its seconds, and the text


def ShowTimelineDialogue(starts, durations, texts):
    """The client calls this when a timeline with dialogue begins."""
    lines[:] = [(start, start + duration, text) for start, duration, text in zip(starts, durations, texts)]


def line_at(time):
    """What is being said at that second of the timeline; an empty text for nothing."""
    return next((text for start, end, text in lines if start <= time < end), "")

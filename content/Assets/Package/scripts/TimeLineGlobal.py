"""The loops that timelines are in. A timeline stays in one until a script leads out of it."""

loops = []  # when each begins, in seconds of its timeline, the one that was entered last behind the others


def DistachGlobalEvent(event, start):
    """The client calls this when a timeline enters or leaves a loop, and then game_manager.DistachGlobalEvent with the same."""
    if event == "on_timeline_loop_clip_play":
        loops.append(float(start))
    elif event == "on_timeline_loop_clip_pause" and float(start) in loops:
        loops.remove(float(start))

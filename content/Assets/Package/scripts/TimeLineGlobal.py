"""Records the loops in which timelines currently are. A timeline stays in a loop until a script ends the loop."""

loops = []  # the start times of the loops in seconds, in the order in which the timelines entered them


def DistachGlobalEvent(event, start):
    """The client calls this function when a timeline enters or leaves a loop, and then game_manager.DistachGlobalEvent with the
    same arguments."""
    if event == "on_timeline_loop_clip_play":
        loops.append(float(start))
    elif event == "on_timeline_loop_clip_pause" and float(start) in loops:
        loops.remove(float(start))

"""What happens in the game, for all scripts that want to hear of it.

    game_manager.listen("CinemachineStart", lambda hides_units: print("a camera takes over"))

The client calls DistachGlobalEvent by its name; scripts can do so, too.
"""

import sys

listeners = {}  # lists of functions, by the names of events


def listen(event, function):
    """Has a function called with the arguments of every event of that name."""
    listeners.setdefault(event, []).append(function)


def leave(event, function):
    listeners[event].remove(function)


def DistachGlobalEvent(event, *arguments):
    for function in listeners.get(event, [])[:]:
        try:
            function(*arguments)
        except Exception:
            sys.excepthook(*sys.exc_info())  # the others still hear of it


def GetPythonStack():
    """Where the scripts are. The client asks when it crashes, once QSDKWrapper.SetQSDKCrashScriptCallback() has been called."""
    import traceback  # which takes longer to load than all the rest here

    return "".join(traceback.format_stack()[:-1])


def GetCrashReason():
    """The error that a script is dealing with, if there is one."""
    error = sys.exc_info()[1]
    return repr(error) if error else ""

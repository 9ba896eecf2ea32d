"""Distributes game events to scripts.

    game_manager.listen("CinemachineStart", lambda hides_units: print("A cinematic camera starts."))

The client calls DistachGlobalEvent to raise an event. Scripts can call it, too.
"""

import sys

listeners = {}  # event names and their lists of functions


def listen(event, function):
    """Calls the function with the arguments of every event of that name."""
    listeners.setdefault(event, []).append(function)


def stop_listening(event, function):
    listeners[event].remove(function)


def DistachGlobalEvent(event, *arguments):
    for function in listeners.get(event, [])[:]:
        try:
            function(*arguments)
        except Exception:
            sys.excepthook(*sys.exc_info())  # Call the remaining functions all the same.


def GetPythonStack():
    """Returns the current call stack of the scripts. The client calls this function when it crashes, if
    QSDKWrapper.SetQSDKCrashScriptCallback() was called before."""
    import traceback  # Import it here because it takes longer to load than the rest of this module.

    return "".join(traceback.format_stack()[:-1])


def GetCrashReason():
    """Returns the exception that a script is handling, or an empty string."""
    error = sys.exc_info()[1]
    return repr(error) if error else ""

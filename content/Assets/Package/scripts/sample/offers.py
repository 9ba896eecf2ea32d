"""The menu entries of the scripts in this directory. A script defines its entry as ENTRY:

    ENTRY = {"group": "people", "en": "A market day", "zh": "赶集", "key": "P", "position": (8, 4, -10), "rotation": (12, 0)}

The menu shows the name "en" or "zh" in one of the groups of menu.py. When the player selects the entry, the camera flies to the
position, turns down and to the right by the angles of "rotation" in degrees, and the script's show() is called. leave() is
called when the player returns. The key calls show() and leave() without moving the camera. The menu also shows the first
paragraph of the script, or its translation in chinese.py.

"key", "position" and the functions are optional, and there are two more functions: missing() returns the ID of a text in
ui_api.py for something that this computer lacks, or None. is_over() returns whether the script has finished. Scripts that
define EVERYWHERE also run in the open world.
"""

import sample
from Engine import Input, KeyCode

from sample import wide_land
from sample.elements import is_text_field_open

running = set()  # the started scripts that must be stopped with leave()


def offers(group=None):
    """Returns the scripts with a menu entry, optionally only those of one group."""
    scripts = [script for script in sample.scripts if hasattr(script, "ENTRY")]
    return [script for script in scripts if group in (None, script.ENTRY["group"])]


def leave_wide_land_for(script):
    """Returns to the village if the script does not run in the open world."""
    if "position" in script.ENTRY or not hasattr(script, "EVERYWHERE"):
        stop(wide_land)


def start(script):
    if is_running(script):
        return
    if hasattr(script, "leave"):
        running.add(script)
    if hasattr(script, "show"):
        sample.call_safely(script.show)


def stop(script):
    if script in running:
        running.remove(script)
        sample.call_safely(script.leave)


def stop_local_scripts():
    """Stops all scripts that only run in one scene, before the player changes the scene."""
    for script in [script for script in running if not hasattr(script, "EVERYWHERE")]:
        stop(script)


def is_running(script):
    return script in running and not (hasattr(script, "is_over") and script.is_over())


def handle_keys():
    """Starts and stops scripts by their keys. Returns whether a script was started."""
    started = False
    for script in offers():
        if "key" in script.ENTRY and not is_text_field_open() and Input.GetKeyDown(getattr(KeyCode, script.ENTRY["key"])):
            if is_running(script):
                stop(script)
            else:
                leave_wide_land_for(script)
                start(script)
                started = True
    return started

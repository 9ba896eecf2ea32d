"""What the scripts of this folder offer to the player. Each says it by itself, by a value ENTRY:

    ENTRY = {"group": "people", "en": "A market day", "zh": "赶集", "key": "P", "place": (8, 4, -10), "turn": (12, 0)}

It stands in the menu under these names, in one of the groups of menu.py. Whoever chooses it is taken to the place, looking so many
degrees down and to the right, and the script's show() is called; on the way back its leave() is. The key calls them where the player is.
Meanwhile the player reads the first lines of the script, or their translation in chinese.py.

Key, place and functions can be missing. Two more functions can help: missing() names the text in ui_api.py for what this machine lacks, or
answers None, and is_over() tells whether all has ended by itself. A script that says EVERYWHERE goes on in the wide land too.
"""

import sample
from Engine import Input, KeyCode

from sample import wide_land
from sample.elements import is_writing

running = set()  # scripts that have something to end


def offers(group=None):
    """All scripts with an entry, or those of one group."""
    scripts = [script for script in sample.scripts if hasattr(script, "ENTRY")]
    return [script for script in scripts if group in (None, script.ENTRY["group"])]


def be_where(script):
    """Leads back from the wide land, which has only some of the scripts."""
    if "place" in script.ENTRY or not hasattr(script, "EVERYWHERE"):
        stop(wide_land)


def start(script):
    if is_running(script):
        return
    if hasattr(script, "leave"):
        running.add(script)
    if hasattr(script, "show"):
        sample.attempt(script.show)


def stop(script):
    if script in running:
        running.remove(script)
        sample.attempt(script.leave)


def stop_all():
    """Ends what cannot go on elsewhere, before the player travels."""
    for script in [script for script in running if not hasattr(script, "EVERYWHERE")]:
        stop(script)


def is_running(script):
    return script in running and not (hasattr(script, "is_over") and script.is_over())


def follow_keys():
    """Starts and stops scripts by their keys. Returns whether one was started."""
    started = False
    for script in offers():
        if "key" in script.ENTRY and not is_writing() and Input.GetKeyDown(getattr(KeyCode, script.ENTRY["key"])):
            if is_running(script):
                stop(script)
            else:
                be_where(script)
                start(script)
                started = True
    return started

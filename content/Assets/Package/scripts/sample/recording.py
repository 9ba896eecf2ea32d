"""F4 begins a recording of what each frame does, and for how long. Another F4 ends it.

It lies in the data folder, and can be opened in a browser's trace viewer, such as chrome://tracing.
"""

from VoskEngine import AutoPerf

from sample.telling import tell

ENTRY = {"group": "tools", "en": "Record what frames do", "zh": "录制性能", "key": "F4"}
EVERYWHERE = True  # also in the wide land


def show():
    AutoPerf.ToggleAutoProfile()
    tell("The recording has started.")


def leave():
    AutoPerf.ToggleAutoProfile()
    tell("The recording is in the data folder.")

"""Press F4 to record what the game does in each frame and how long it takes. Press F4 again to stop.

The recording is in the data folder. Open it in a browser's trace viewer, such as chrome://tracing.
"""

from VoskEngine import AutoPerf

from sample.messages import show_message

ENTRY = {"group": "tools", "en": "Record the performance", "zh": "录制性能", "key": "F4"}
EVERYWHERE = True  # also in the open world


def show():
    AutoPerf.ToggleAutoProfile()
    show_message("The recording has started.")


def leave():
    AutoPerf.ToggleAutoProfile()
    show_message("The recording was saved in the data folder.")

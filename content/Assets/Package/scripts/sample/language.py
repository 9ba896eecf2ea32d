"""The menu, the names and the explanations are now in English."""

import ui_api

from sample import telling

ENTRY = {"group": "screens", "en": "中文", "zh": "English"}
EVERYWHERE = True  # also in the open world


def show():
    ui_api.language = "zh" if ui_api.language == "en" else "en"
    telling.update()

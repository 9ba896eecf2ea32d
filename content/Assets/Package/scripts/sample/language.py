"""The menu, the names and the explanations are in English now."""

import ui_api

from sample import telling

ENTRY = {"group": "screens", "en": "中文", "zh": "English"}
EVERYWHERE = True  # also in the wide land


def show():
    ui_api.language = "zh" if ui_api.language == "en" else "en"
    telling.show()

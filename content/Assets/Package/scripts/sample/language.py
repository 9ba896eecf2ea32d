"""Changes the language of the menu. 把菜单换成另一种语言。"""

import ui_api

ENTRY = {"group": "screens", "en": "中文", "zh": "English"}
EVERYWHERE = True  # also in the wide land


def show():
    ui_api.language = "zh" if ui_api.language == "en" else "en"

"""Texts and pictures for the screens, in the languages of the game. Each MultiLanguageText and VoskImage asks for its own when it is made."""

import os

from Ambrix.AssetBundles import AssetSystem
from Engine import Color, Rect, Sprite, Texture2D, Vector2

language = "zh" if os.environ.get("LANG", "").startswith("zh") else "en"  # the player's

texts = {
    "village": {"zh": "湖畔村", "en": "The Village by the Lake"},
    "notices": {
        "zh": "<b><size=36>告示</size>\n明晚湖上放灯[%8]\n<color=#A02818>孩子由大人牵着。</color>\n夜里不渡船[%7]</b>",
        "en": "<b><size=36>Notices</size>\nLanterns on the lake tomorrow [%8]\n<color=#A02818>Hold on to the children.</color>\nNo night ferry [%7]</b>",
    },
    "menu": {"zh": "菜单", "en": "Menu"},
    "back": {"zh": "返回", "en": "Back"},
    "missing": {"zh": "缺少：", "en": "needs "},
    "quality": {"zh": "更高画质", "en": "a higher quality"},
    "ffmpeg": {"zh": "ffmpeg", "en": "the program ffmpeg"},
    "welcome": {
        "zh": "欢迎来到湖畔村，{}。Esc 打开菜单，W A S D Q E 和方向键移动。",
        "en": "Welcome to the village, {}. Escape opens the menu. W, A, S, D, Q, E and the arrow keys move you.",
    },
    "people": {"zh": "村民", "en": "People"},
    "nature": {"zh": "山水", "en": "Nature"},
    "stories": {"zh": "故事", "en": "Stories"},
    "screens": {"zh": "界面", "en": "Screens"},
    "services": {"zh": "服务", "en": "Services"},
    "tools": {"zh": "工具", "en": "Tools"},
}

colours = {"gold": Color(1, 0.86, 0.55), "ink": Color(0.16, 0.11, 0.08)}


def text(text_id):
    """The text "village" in the player's language, "village/en" always in English."""
    name, _, fixed = text_id.partition("/")
    return texts[name][fixed or language]


def ChangeUITextContent(label, text_id, colour):
    """The client calls this for each new label, with what the label says about itself."""
    if text_id:
        label.text = text(text_id)
    if colour:
        label.color = colours[colour]


pictures = {}  # handles on what images show, by the ids of the images


def ChangeUIImage(image, path, image_id):
    """The client calls this for each new image. Of "ui/title.png" the player gets "ui/title.zh.png", if there is one."""
    if not path:
        return
    name, end = os.path.splitext(path)
    own = f"{name}.{language}{end}"
    handle = AssetSystem.LoadAssetSync(own if AssetSystem.CheckAssetPathIsValid(own) else path, Texture2D)
    pictures[image_id] = handle
    texture = handle.AssetObject
    if texture:  # the log tells of one that is missing
        image.sprite = Sprite(texture, Rect(0, 0, texture.width, texture.height), Vector2(0, 0))


def ReleaseMultiLangImage(image_id):
    """The client calls this when an image ends."""
    handle = pictures.pop(image_id, None)
    if handle:
        handle.Release()

"""The texts and images of the screens in the languages of the game. MultiLanguageText and VoskImage request theirs when they
are created."""

import os

from Ambrix.AssetBundles import AssetSystem
from Engine import Color, Rect, Sprite, Texture2D, Vector2

language = "zh" if os.environ.get("LANG", "").startswith("zh") else "en"  # the player's language

texts = {
    "village": {"zh": "湖畔村", "en": "The Village by the Lake"},
    "notices": {
        "zh": "<b><size=36>告示</size>\n明晚湖上放灯[%8]\n<color=#A02818>孩子由大人牵着。</color>\n夜里不渡船[%7]</b>",
        "en": "<b><size=36>Notices</size>\nLanterns on the lake tomorrow [%8]\n"
        "<color=#A02818>Keep children close.</color>\nNo night ferry [%7]</b>",
    },
    "menu": {"zh": "菜单", "en": "Menu"},
    "back": {"zh": "返回", "en": "Back"},
    "missing": {"zh": "缺少：", "en": "needs "},
    "quality": {"zh": "更高画质", "en": "a higher quality"},
    "ffmpeg": {"zh": "ffmpeg", "en": "the program ffmpeg"},
    "welcome": {
        "zh": "欢迎来到湖畔村，{}！按 Esc 打开菜单，用 W A S D Q E 和方向键移动。",
        "en": "Welcome to the village, {}! Press Escape for the menu. Move with W, A, S, D, Q, E and the arrow keys.",
    },
    "people": {"zh": "村民", "en": "People"},
    "nature": {"zh": "山水", "en": "Nature"},
    "stories": {"zh": "故事", "en": "Stories"},
    "screens": {"zh": "界面", "en": "Screens"},
    "services": {"zh": "服务", "en": "Services"},
    "tools": {"zh": "工具", "en": "Tools"},
}

colors = {"gold": Color(1, 0.86, 0.55), "ink": Color(0.16, 0.11, 0.08)}


def text(text_id):
    """Returns a text by its ID: "village" in the player's language, "village/en" always in English."""
    name, _, forced_language = text_id.partition("/")
    return texts[name][forced_language or language]


def ChangeUITextContent(label, text_id, color):
    """Sets the text and the color of a new label from its IDs. The client calls this function."""
    if text_id:
        label.text = text(text_id)
    if color:
        label.color = colors[color]


textures = {}  # the handles of loaded textures by the IDs of their images


def ChangeUIImage(image, path, image_id):
    """Loads the texture of a new image. The client calls this function. Instead of "ui/title.png" the player sees
    "ui/title.zh.png" if that file exists."""
    if not path:
        return
    name, extension = os.path.splitext(path)
    localized_path = f"{name}.{language}{extension}"
    handle = AssetSystem.LoadAssetSync(localized_path if AssetSystem.CheckAssetPathIsValid(localized_path) else path, Texture2D)
    textures[image_id] = handle
    texture = handle.AssetObject
    if texture:  # The client logs missing textures.
        image.sprite = Sprite(texture, Rect(0, 0, texture.width, texture.height), Vector2(0, 0))


def ReleaseMultiLangImage(image_id):
    """Releases the texture of an image that is destroyed. The client calls this function."""
    handle = textures.pop(image_id, None)
    if handle:
        handle.Release()

"""Texts for the screens, in the languages of the game. Each MultiLanguageText asks for its own when it is made."""

from Engine import Color

texts = {
    "village": {"zh": "湖畔村", "en": "The Village by the Lake"},
    "notices": {
        "zh": "<b><size=30>告示</size></b>\n\n"
        "明晚湖上放灯[%8]，每人带一盏。<color=#A02818>孩子由大人牵着。</color>\n\n"
        "渡口的老船夫说：“天黑以前别过河。”[%7]",
        "en": "<b><size=30>Notices</size></b>\n\n"
        "Lanterns on the lake tomorrow night [%8] Bring one. <color=#A02818>Hold on to the children.</color>\n\n"
        "<i>\"Don't cross the river after dark,\"</i> says the old ferryman. [%7]",
    },
}

colours = {"gold": Color(1, 0.86, 0.55), "ink": Color(0.16, 0.11, 0.08)}


def ChangeUITextContent(label, text_id, colour):
    """The client calls this for each new label, with what the label says about itself: "village/en", for one."""
    name, _, language = text_id.partition("/")
    if name:
        label.text = texts[name][language]
    if colour:
        label.color = colours[colour]

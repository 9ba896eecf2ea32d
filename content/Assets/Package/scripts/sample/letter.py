"""A letter that writes itself, in any language, with bold, colored and large words."""

from Engine.UI import Alignment
from VoskEngine import VoskTween

from sample.elements import add_box, add_label, create_panel

ENTRY = {"group": "screens", "en": "A letter that writes itself", "zh": "自动书写的信"}

# Keep the lines short and start new ones before large words, so that the written text does not move.
LETTER = """<b>Dear Mei, 亲爱的小梅，</b>
the lake is <color=#2F6FB0>as blue as they say</color>, and the ferryman <i>still</i> tells of
<size=34>an enormous</size> fish.
<color=#A02818>快来吧，船还在等你。</color>"""

elements = []  # the panel and its label


def show():
    if not elements:
        panel = create_panel("Letter", 240)
        elements.extend((panel, add_label(add_box(panel, 16, 16, 820, 208), "")))
        elements[1].alignment = Alignment.UpperLeft
    elements[0].sceneObject.SetActive(True)
    VoskTween.DoText(elements[1], LETTER, 6)


def leave():
    elements[0].sceneObject.SetActive(False)

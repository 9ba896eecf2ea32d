"""A letter that writes itself, in any language, with bold, coloured and large words."""

from Engine.UI import Alignment
from VoskEngine import VoskTween

from sample.elements import put, sheet, write

ENTRY = {"group": "screens", "en": "A letter that writes itself", "zh": "自动书写的信"}

# A line that is full, or gets a larger word, would move while it is written.
LETTER = """<b>Dear Mei, 亲爱的小梅，</b>
the lake is <color=#2F6FB0>as blue as they say</color>, and the ferryman <i>still</i> tells of
<size=34>an enormous</size> fish.
<color=#A02818>快来吧，船还在等你。</color>"""

papers = []  # the sheet, and what is written on it


def show():
    if not papers:
        paper = sheet("Letter", 240)
        papers.extend((paper, write(put(paper, 16, 16, 820, 208), "")))
        papers[1].alignment = Alignment.UpperLeft
    papers[0].sceneObject.SetActive(True)
    VoskTween.DoText(papers[1], LETTER, 6)


def leave():
    papers[0].sceneObject.SetActive(False)

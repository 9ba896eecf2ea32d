"""A guest book: write something and press Return.

The list has no more objects than are seen: a script fills those that come into view.
"""

from VoskEngine import VerticalLayoutSettings, VerticalScrollList

from sample.elements import mark_by_keys, scroll_view, sheet, text_field, text_of

ENTRY = {"group": "screens", "en": "A guest book to write in", "zh": "留言簿"}

book = {}


def show():
    if not book:
        make()
    book["sheet"].sceneObject.SetActive(True)
    book["field"].Select()


def leave():
    book["sheet"].sceneObject.SetActive(False)


def make():
    book["sheet"] = sheet("Guest Book")
    field = book["field"] = text_field(book["sheet"], "Write here, 请留言", 16, 16, 820, 50)
    field.onSubmit.AddListener(add_line)

    view, row = scroll_view(book["sheet"], 16, 78, 820, 306, row=(820, 46))
    layout = VerticalLayoutSettings()
    layout.gap = 6
    lines = book["lines"] = VerticalScrollList(view, row.sceneObject, layout)
    lines.onInitRender += lambda item, index: mark_by_keys(item.sceneObject)
    lines.onRenderItem += lambda item, line, index, is_fresh: setattr(text_of(item.sceneObject), "text", line)
    for line in "Ada: What a quiet place.", "小梅：湖水真蓝！", "Emil: The fish was <b>this</b> long.":
        lines.Add(line)


def add_line(text):
    if text:
        book["lines"].Insert(0, text)
        book["lines"].ScrollToItem(0)
        book["field"].text = ""
    book["field"].Select()  # for the next line

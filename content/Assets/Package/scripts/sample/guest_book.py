"""A guest book: write something and press Return.

The list only has objects for visible lines. The script fills them when they scroll into view.
"""

from VoskEngine import VerticalLayoutSettings, VerticalScrollList

from sample.elements import add_scroll_view, add_text_field, create_panel, get_label, highlight_when_selected

ENTRY = {"group": "screens", "en": "Sign the guest book", "zh": "留言簿"}

state = {}


def show():
    if not state:
        create()
    state["panel"].sceneObject.SetActive(True)
    state["field"].Select()


def leave():
    state["panel"].sceneObject.SetActive(False)


def create():
    state["panel"] = create_panel("Guest Book")
    field = state["field"] = add_text_field(state["panel"], "Write here, 请留言", 16, 16, 820, 50)
    field.onSubmit.AddListener(add_line)

    scroll_view, row = add_scroll_view(state["panel"], 16, 78, 820, 306, row=(820, 46))
    layout = VerticalLayoutSettings()
    layout.gap = 6
    lines = state["lines"] = VerticalScrollList(scroll_view, row.sceneObject, layout)
    lines.onInitRender += lambda item, index: highlight_when_selected(item.sceneObject)
    lines.onRenderItem += lambda item, line, index, is_fresh: setattr(get_label(item.sceneObject), "text", line)
    for line in "Ada: What a quiet place.", "小梅：湖水真蓝！", "Emil: The fish was <b>this</b> long.":
        lines.Add(line)


def add_line(text):
    if text:
        state["lines"].Insert(0, text)
        state["lines"].ScrollToItem(0)
        state["field"].text = ""
    state["field"].Select()  # ready for the next line

"""Browse ten thousand items. Search for a word, or sort them by name or weight.

The list only has objects for visible items. The script fills them when they scroll into view.
"""

from itertools import product

from Engine.UI import CanvasGroup
from ZAZ import HorizontalGridScrollList

from sample.elements import add_box, add_label, add_scroll_view, add_text_button, add_text_field, create_panel, get_label
from sample.elements import highlight_when_selected

ENTRY = {"group": "screens", "en": "Ten thousand items", "zh": "一万件物品"}

NOUNS = "apple, bell, belt, boots, bread, cheese, coat, coin, fish, hammer, hat, honey, key, knife, lantern, net, ring, rope, "
NOUNS += "scarf, shell"
ADJECTIVES = (
    "big, blue, bright, crooked, damp, dented, dusty, fine, golden, green, heavy, light, little, long, odd, old, pale, "
)
ADJECTIVES += "plain, red, round, rusty, shiny, smooth, strange, worn"
OWNERS = "Ada, Bo, Cai, Dora, Emil, Fei, Greta, Hao, Ines, Jun, Kai, Lin, Mei, Nils, Olga, Pan, Rosa, Shen, Tove, Wen"

state = {"word": "", "order": "name"}
items = []  # all items
results = []  # the items in the list


def show():
    if not items:
        combinations = product(*(words.split(", ") for words in (NOUNS, ADJECTIVES, OWNERS)))
        for i, (noun, adjective, owner) in enumerate(combinations):
            items.append({"name": f"{owner}'s {adjective} {noun}", "weight": i * 7919 % 97 / 10})
        create()
    state["panel"].sceneObject.SetActive(True)
    state["field"].Select()
    update_list()


def leave():
    state["panel"].sceneObject.SetActive(False)


def create():
    panel = state["panel"] = create_panel("Storehouse")
    field = state["field"] = add_text_field(panel, "Search", 16, 16, 380, 46)
    field.onValueChanged.AddListener(lambda word: update_list(word=word.lower()))
    add_text_button(panel, "By name", 412, 16, 130, lambda: update_list(order="name"))
    add_text_button(panel, "By weight", 552, 16, 140, lambda: update_list(order="weight"))
    state["count"] = add_label(add_box(panel, 702, 16, 134, 46), "")

    scroll_view, cell = add_scroll_view(panel, 16, 74, 820, 310, row=(264, 76))
    cell.sceneObject.AddComponent(CanvasGroup)  # required for the fade-in
    grid = state["grid"] = scroll_view.sceneObject.AddComponent(HorizontalGridScrollList)
    grid.AutoRow, grid.ColCount, grid._LeftDeviation, grid.IsAutoOver = True, 3, 6, True
    grid.InitSetting()
    cells = []  # the labels of the cells by their indices

    def fill_cell(cell, index):
        item = results[index]
        cells[cell].text = f"<size=20>{item['name']}\n{item['weight']:.1f} kg</size>"

    def add_cell(cell, number):
        highlight_when_selected(cell)
        cells.append(get_label(cell))

    grid.InitData(0, fill_cell, add_cell)


def update_list(**changes):
    """Filters and sorts the items and updates the list."""
    state.update(changes)
    results[:] = sorted(
        (item for item in items if state["word"] in item["name"].lower()), key=lambda item: item[state["order"]]
    )
    state["count"].text = f"{len(results):,}"
    grid = state["grid"]
    grid.ResetCount(len(results), True)  # Reset the count first, because moving the list fills the visible cells.
    grid.SetPosY(0)

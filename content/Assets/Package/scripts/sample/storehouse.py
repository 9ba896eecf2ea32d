"""Ten thousand things to look through. Search for a word, or sort them by name or weight.

The list has no more objects than are seen: a script fills those that come into view.
"""

from itertools import product

from Engine.UI import CanvasGroup
from ZAZ import HorizontalGridScrollList

from sample.elements import key, mark_by_keys, put, scroll_view, sheet, text_field, text_of, write

ENTRY = {"group": "screens", "en": "Ten thousand things", "zh": "一万件物品"}

KINDS = "apple, bell, belt, boots, bread, cheese, coat, coin, fish, hammer, hat, honey, key, knife, lantern, net, ring, rope, scarf, shell"
LOOKS = "big, blue, bright, crooked, damp, dented, dusty, fine, golden, green, heavy, light, little, long, odd, old, pale, plain, red, "
LOOKS += "round, rusty, shiny, smooth, strange, worn"
OWNERS = "Ada, Bo, Cai, Dora, Emil, Fei, Greta, Hao, Ines, Jun, Kai, Lin, Mei, Nils, Olga, Pan, Rosa, Shen, Tove, Wen"

store = {"word": "", "order": "name"}
things = []  # all of them
found = []  # those that are in the list, in its order


def show():
    if not things:
        every = product(*(words.split(", ") for words in (KINDS, LOOKS, OWNERS)))
        things.extend({"name": f"{owner}'s {look} {kind}", "weight": i * 7919 % 97 / 10} for i, (kind, look, owner) in enumerate(every))
        make()
    store["sheet"].sceneObject.SetActive(True)
    store["field"].Select()
    fill()


def leave():
    store["sheet"].sceneObject.SetActive(False)


def make():
    paper = store["sheet"] = sheet("Storehouse")
    field = store["field"] = text_field(paper, "Search", 16, 16, 380, 46)
    field.onValueChanged.AddListener(lambda word: fill(word=word.lower()))
    key(paper, "By name", 412, 16, 130, lambda: fill(order="name"))
    key(paper, "By weight", 552, 16, 140, lambda: fill(order="weight"))
    store["count"] = write(put(paper, 702, 16, 134, 46), "")

    view, cell = scroll_view(paper, 16, 74, 820, 310, row=(264, 76))
    cell.sceneObject.AddComponent(CanvasGroup)  # by which they fade in
    grid = store["grid"] = view.sceneObject.AddComponent(HorizontalGridScrollList)
    grid.AutoRow, grid.ColCount, grid._LeftDeviation, grid.IsAutoOver = True, 3, 6, True
    grid.InitSetting()
    cells = []  # the texts of the objects, by their numbers

    def fill_cell(cell, index):
        thing = found[index]
        cells[cell].text = f"<size=20>{thing['name']}\n{thing['weight']:.1f} kg</size>"

    def take_in(cell, number):
        mark_by_keys(cell)
        cells.append(text_of(cell))

    grid.InitData(0, fill_cell, take_in)


def fill(**wish):
    """Sorts and filters the things, which then slide in."""
    store.update(wish)
    found[:] = sorted((thing for thing in things if store["word"] in thing["name"].lower()), key=lambda thing: thing[store["order"]])
    store["count"].text = f"{len(found):,}"
    grid = store["grid"]
    grid.ResetCount(len(found), True)  # first, as the cells in view are filled when the list moves
    grid.SetPosY(0)

"""What the village has put by: 10,000 things to look through, sort and filter. The menu opens it.

Three kinds of lists stand side by side. None of them has more objects than are seen: the scripts fill those that come into view.
"""

from itertools import product

from Engine import Color, SceneObject, Time, Vector2
from Engine.UI import Canvas, CanvasGroup, Image, InputField, Label, RectMask, ScrollView, UITrigger
from VoskEngine import VerticalLayoutSettings, VerticalScrollList
from ZAZ import HorizontalGridScrollList, VerticalTreeScrollList

from sample.elements import INK, MARK, PAPER, SHADE, add, button, write

KINDS = {
    "Tools": ("hammer", "knife", "lantern", "net", "rope"),
    "Food": ("apple", "bread", "cheese", "fish", "honey"),
    "Clothes": ("belt", "boots", "coat", "hat", "scarf"),
    "Curiosities": ("bell", "coin", "key", "ring", "shell"),
}
COLOURS = (Color(0.42, 0.55, 0.66), Color(0.62, 0.68, 0.36), Color(0.74, 0.5, 0.62), Color(0.86, 0.66, 0.3))
LOOKS = "big, blue, bright, crooked, damp, dented, dusty, fine, golden, green, heavy, light, little, long, odd, old, pale, plain, red, "
LOOKS += "round, rusty, shiny, smooth, strange, worn"
OWNERS = "Ada, Bo, Cai, Dora, Emil, Fei, Greta, Hao, Ines, Jun, Kai, Lin, Mei, Nils, Olga, Pan, Rosa, Shen, Tove, Wen"
ORDERS = {"Name": lambda thing: thing.name, "Weight": lambda thing: thing.weight, "Value": lambda thing: -thing.value}
PADDING, HEAD = 24, 70


class Thing:
    def __init__(self, number, group, kind, look, owner):
        self.name, self.group, self.kind = f"{owner}'s {look} {kind}", group, kind
        self.weight, self.value = number * 7919 % 97 / 10 + 0.1, number * 104729 % 499 + 1


def make_things():
    kinds = [(group, kind) for group in KINDS for kind in KINDS[group]]
    every = product(kinds, LOOKS.split(", "), OWNERS.split(", "))
    return [Thing(i, group, kind, look, owner) for i, ((group, kind), look, owner) in enumerate(every)]


class Inventory:
    def __init__(self):
        self.things, self.seen, self.order, self.word, self.path = make_things(), [], "Name", "", []
        canvas = SceneObject("Inventory").AddComponent(Canvas)
        canvas.sortingOrder = 20
        self.screen = canvas.sceneObject
        self.panel = add(Image, canvas, SHADE, Vector2(1640, 900), Vector2(0, 0))
        self.count = write(self.place(Image, SHADE, 0, 0, 330, HEAD - 20), "")
        self.add_search()
        for i, order in enumerate(ORDERS):
            key = self.place(Image, PAPER, 800 + i * 130, 0, 120, HEAD - 20)
            write(key, order)
            button(key).onClick.AddListener(lambda order=order: self.show(order=order))
        close = self.place(Image, MARK, 1472, 0, 120, HEAD - 20)
        write(close, "Close")
        button(close).onClick.AddListener(lambda: self.screen.SetActive(False))
        self.add_kinds()
        self.add_grid()
        self.add_basket()

    def open(self):
        self.screen.SetActive(True)
        self.show()

    def show(self, **wish):
        """Sorts and filters the things, which then slide in."""
        self.__dict__.update(wish)
        chosen = [thing for thing in self.things if self.word in thing.name.lower() and self.is_chosen(thing)]
        self.grid.SetPosY(0)
        self.seen = sorted(chosen, key=ORDERS[self.order])
        self.count.text = f"<b>{len(self.seen):,}</b> things"
        self.grid.IsAutoOver = Time.get_timeScale() > 0  # while all rests they are just there
        self.grid.ResetCount(len(self.seen), True)

    def is_chosen(self, thing):
        wanted = [None, *KINDS][self.path[0]] if self.path else None
        return wanted in (None, thing.group) and (len(self.path) < 2 or KINDS[wanted][self.path[1]] == thing.kind)

    def place(self, kind, colour, x, y, width, height):
        """An element so far to the right of the panel's upper left corner, and so far below it."""
        return add(kind, self.panel, colour, Vector2(width, height), Vector2(PADDING + x, -PADDING - y), corner=Vector2(0, 1))

    def view(self, x, width, row):
        """A place in which a list can be scrolled, with the template of its items."""
        window = self.place(Image, PAPER, x, HEAD, width, 852 - HEAD)
        window.sceneObject.AddComponent(RectMask)
        view = window.sceneObject.AddComponent(ScrollView)
        content = add(Image, window, PAPER, Vector2(width, 0), Vector2(0, 0), corner=Vector2(0, 1))
        content.raycastTarget = False
        view.content, view.horizontal = content.rectTransform, False
        item = add(Image, content, SHADE, row, Vector2(0, 0), corner=Vector2(0, 1))
        item.sceneObject.AddComponent(UITrigger)
        write(item, "").sceneObject.name = "Text"
        return view, item

    def add_search(self):
        field = self.place(Image, PAPER, 350, 0, 430, HEAD - 20).sceneObject.AddComponent(InputField)
        field.placeholder = write(field, "Search", Color(0.5, 0.46, 0.4))
        field.onValueChanged.AddListener(lambda word: self.show(word=word.lower()))

    def add_kinds(self):
        """What kinds of things there are: a tree. A click unfolds a kind, and shows only what belongs to it."""
        view, row = self.view(0, 330, Vector2(310, 50))
        tree = view.sceneObject.AddComponent(VerticalTreeScrollList)
        tree._defaultHeight, tree._VerticalInterval, tree._LeftDeviation, tree._TopDeviation = 50, 6, 10, 10
        texts = []

        def shape(entry):
            if len(entry.IndexArr) == 1 and entry.IndexArr[0] > 0:
                entry.SetNodeArr(len(list(KINDS.values())[entry.IndexArr[0] - 1]))

        def fill(row, path, entry):
            group = ["Everything", *KINDS][path[0]]
            texts[row].text = group if len(path) == 1 else "      " + KINDS[group][path[1]]

        def choose(row, entry, path):
            entry.IsUnfold = not entry.IsUnfold
            self.show(path=path)

        tree.SetSettingCallBack(shape)
        tree.SetClickCallBack(choose)
        tree.InitData(1 + len(KINDS), fill, lambda row, number: texts.append(text_of(row)))

    def add_grid(self):
        """The things themselves, in a grid of cells that slide in."""
        view, cell = self.view(350, 900, Vector2(280, 84))
        cell.sceneObject.AddComponent(CanvasGroup)
        band = add(Image, cell, MARK, Vector2(8, 84), Vector2(0, 0), corner=Vector2(0, 0.5))
        band.sceneObject.name, band.raycastTarget = "Band", False
        grid = self.grid = view.sceneObject.AddComponent(HorizontalGridScrollList)
        grid.AutoRow, grid.ColCount, grid._LeftDeviation = True, 3, 15
        grid.InitSetting()
        cells = []

        def fill(cell, index):
            thing = self.seen[index]
            text, band = cells[cell]
            text.text = f"{thing.name}\n<size=18>{thing.weight:.1f} kg, {thing.value} coins</size>"
            band.color = COLOURS[list(KINDS).index(thing.group)]

        def make(cell, number):
            cells.append((text_of(cell), cell.transform.Find("Band").sceneObject.GetComponent(Image)))

        grid.InitData(0, fill, make)
        grid.SetClickCallBack(lambda cell, index: self.take(self.seen[index]))

    def add_basket(self):
        """What has been clicked on, the last one first."""
        view, row = self.view(1270, 322, Vector2(322, 40))
        layout = VerticalLayoutSettings()
        layout.paddingTop, layout.gap = 10, 6
        self.basket = VerticalScrollList(view, row.sceneObject, layout)
        self.basket.onRenderItem += lambda item, thing, index, is_fresh: setattr(text_of(item.sceneObject), "text", thing.name)

    def take(self, thing):
        if not self.basket.Remove(thing):
            self.basket.Insert(0, thing)
            self.basket.ScrollToItem(0)


def text_of(item):
    return item.transform.Find("Text").sceneObject.GetComponent(Label)


opened = None


def open():
    global opened
    opened = opened or Inventory()
    opened.open()

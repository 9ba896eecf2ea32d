"""A list that unfolds: click on a group, or press Return, to see what belongs to it."""

from Engine.UI import UITrigger
from ZAZ import VerticalTreeScrollList

from sample.elements import mark_by_keys, scroll_view, sheet, text_of

ENTRY = {"group": "screens", "en": "A list that unfolds", "zh": "可展开的列表"}

TREE = {
    "Tools": ("hammer", "knife", "lantern", "net", "rope"),
    "Food": ("apple", "bread", "cheese", "fish", "honey"),
    "Clothes": ("belt", "boots", "coat", "hat", "scarf"),
    "Curiosities": ("bell", "coin", "key", "ring", "shell"),
}

papers = []
rows = []


def show():
    if not papers:
        papers.append(make())
    papers[0].sceneObject.SetActive(True)
    rows[0].Select()


def leave():
    papers[0].sceneObject.SetActive(False)


def make():
    paper = sheet("Tree")
    view, row = scroll_view(paper, 16, 16, 820, 368, row=(800, 46))
    tree = view.sceneObject.AddComponent(VerticalTreeScrollList)
    tree._defaultHeight, tree._VerticalInterval, tree._LeftDeviation, tree._TopDeviation = 46, 6, 10, 10
    texts = []  # of the rows, by their numbers

    def take_in(item, number):
        texts.append(text_of(item))
        mark_by_keys(item)
        row = item.GetComponent(UITrigger)
        row.onSubmit.AddListener(row.onClick.Invoke)
        rows.append(row)

    def shape(entry):
        """Says how many entries are below one. Its path has a number for each level."""
        path = entry.IndexArr
        if len(path) == 1:
            entry.SetNodeArr(len(list(TREE.values())[path[0]]))

    def fill(row, path, entry):
        branch = list(TREE)[path[0]]
        texts[row].text = f"<b>{branch}</b>" if len(path) == 1 else "      " + TREE[branch][path[1]]

    def unfold(row, entry, path):
        entry.IsUnfold = not entry.IsUnfold

    tree.SetSettingCallBack(shape)
    tree.SetClickCallBack(unfold)
    tree.InitData(len(TREE), fill, take_in)
    return paper

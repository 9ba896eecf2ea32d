"""A list with groups. Click a group, or press Return, to see its items."""

from Engine.UI import UITrigger
from ZAZ import VerticalTreeScrollList

from sample.elements import add_scroll_view, create_panel, get_label, highlight_when_selected

ENTRY = {"group": "screens", "en": "An expandable list", "zh": "可展开的列表"}

TREE = {
    "Tools": ("hammer", "knife", "lantern", "net", "rope"),
    "Food": ("apple", "bread", "cheese", "fish", "honey"),
    "Clothes": ("belt", "boots", "coat", "hat", "scarf"),
    "Curiosities": ("bell", "coin", "key", "ring", "shell"),
}

panels = []
rows = []


def show():
    if not panels:
        panels.append(create())
    panels[0].sceneObject.SetActive(True)
    rows[0].Select()


def leave():
    panels[0].sceneObject.SetActive(False)


def create():
    panel = create_panel("Tree")
    scroll_view, row = add_scroll_view(panel, 16, 16, 820, 368, row=(800, 46))
    tree = scroll_view.sceneObject.AddComponent(VerticalTreeScrollList)
    tree._defaultHeight, tree._VerticalInterval, tree._LeftDeviation, tree._TopDeviation = 46, 6, 10, 10
    texts = []  # the labels of the rows by their indices

    def add_row(item, number):
        texts.append(get_label(item))
        highlight_when_selected(item)
        row = item.GetComponent(UITrigger)
        row.onSubmit.AddListener(row.onClick.Invoke)
        rows.append(row)

    def set_child_count(entry):
        """Sets the number of children of an entry. IndexArr contains an index for each level of the tree."""
        path = entry.IndexArr
        if len(path) == 1:
            entry.SetNodeArr(len(list(TREE.values())[path[0]]))

    def fill_row(row, path, entry):
        group = list(TREE)[path[0]]
        texts[row].text = f"<b>{group}</b>" if len(path) == 1 else "      " + TREE[group][path[1]]

    def toggle(row, entry, path):
        entry.IsUnfold = not entry.IsUnfold

    tree.SetSettingCallBack(set_child_count)
    tree.SetClickCallBack(toggle)
    tree.InitData(len(TREE), fill_row, add_row)
    return panel

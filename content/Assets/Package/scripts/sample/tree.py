"""A tree: a click on a branch unfolds what belongs to it."""

from ZAZ import VerticalTreeScrollList

from sample.elements import scroll_view, sheet, text_of

ENTRY = {"group": "screens", "en": "A list that unfolds", "zh": "可展开的列表"}

TREE = {
    "Tools": ("hammer", "knife", "lantern", "net", "rope"),
    "Food": ("apple", "bread", "cheese", "fish", "honey"),
    "Clothes": ("belt", "boots", "coat", "hat", "scarf"),
    "Curiosities": ("bell", "coin", "key", "ring", "shell"),
}

papers = []


def show():
    if not papers:
        papers.append(make())
    papers[0].sceneObject.SetActive(True)


def leave():
    papers[0].sceneObject.SetActive(False)


def make():
    paper = sheet("Tree")
    view, row = scroll_view(paper, 16, 16, 820, 368, row=(800, 46))
    tree = view.sceneObject.AddComponent(VerticalTreeScrollList)
    tree._defaultHeight, tree._VerticalInterval, tree._LeftDeviation, tree._TopDeviation = 46, 6, 10, 10
    texts = []  # of the rows, by their numbers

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
    tree.InitData(len(TREE), fill, lambda row, number: texts.append(text_of(row)))
    return paper

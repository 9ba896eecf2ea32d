"""Six small pictures share one texture, which is faster to draw. You can see the texture below them."""

from Engine import Rect
from Engine.UI import RawImage
from VoskPallad import TextureAtlasManager

from sample.elements import add_box, create_panel

ENTRY = {"group": "screens", "en": "An album in one texture", "zh": "合图相册"}

HOURS = "dawn", "morning", "noon", "storm", "evening", "night"

album = {}


def show():
    if not album:
        create()
    album["panel"].sceneObject.SetActive(True)


def leave():
    album["panel"].sceneObject.SetActive(False)


def create():
    TextureAtlasManager.UsingDynamicTexture(True, 512)
    album["panel"] = create_panel("Album", 270)
    album["pictures"] = [add_box(album["panel"], 16 + i * 138, 16, 130, 88, component_type=RawImage) for i in range(len(HOURS))]
    for picture, hour in zip(album["pictures"], HOURS):
        picture.PackTexture(f"ui/postcards/{hour}.texture")
    album["texture"] = add_box(add_box(album["panel"], 158, 116, 536, 138), 0, 0, 536, 138, component_type=RawImage)
    album["texture"].uvRect = Rect(0, 0, 1, 138 / 536)  # the part that contains the pictures


def tick(frame, now):
    """The pictures load in the background and share one texture."""
    if album and album["pictures"][0].texture:
        album["texture"].texture = album["pictures"][0].texture

"""Six small pictures share one texture, so that all of them are drawn at once. It is shown below them."""

from Engine import Rect
from Engine.UI import RawImage
from VoskPallad import TextureAtlasManager

from sample.elements import put, sheet

ENTRY = {"group": "screens", "en": "An album in one texture", "zh": "合图相册"}

HOURS = "dawn", "morning", "noon", "storm", "evening", "night"

album = {}


def show():
    if not album:
        make()
    album["sheet"].sceneObject.SetActive(True)


def leave():
    album["sheet"].sceneObject.SetActive(False)


def make():
    TextureAtlasManager.UsingDynamicTexture(True, 512)
    album["sheet"] = sheet("Album", 270)
    album["pictures"] = [put(album["sheet"], 16 + i * 138, 16, 130, 88, kind=RawImage) for i in range(len(HOURS))]
    for picture, hour in zip(album["pictures"], HOURS):
        picture.PackTexture(f"ui/postcards/{hour}.texture")
    album["texture"] = put(put(album["sheet"], 158, 116, 536, 138), 0, 0, 536, 138, kind=RawImage)
    album["texture"].uvRect = Rect(0, 0, 1, 138 / 536)  # the part with the pictures


def tick(frame, now):
    """Pictures are loaded in the background."""
    if album and album["pictures"][0].texture:
        album["texture"].texture = album["pictures"][0].texture

"""The notices on the board by the shore. Their texts are in ui_api.py."""

from Ambrix.AssetBundles import AtlasInformation
from Ambrix.XMultilanguage import EmojiData, MultiLanguageText
from Engine import Color, Resources, SceneObject, SpriteAtlas, Vector2
from Engine.UI import Canvas, CanvasMode, Image
from vosk_math import Vector3

from sample import day

shades = []  # what darkens the papers with all that is on them


def begin():
    board = SceneObject.Find("Notice Board")
    if board:
        hang_notices(board.transform)


def tick(frame, now):
    """Darkens the papers like the things around them: no light shines on a canvas."""
    light = day.brightness() ** 1.5 * (1 - 0.4 * day.clouds)
    for shade in shades:
        shade.color = Color(0, 0, 0, 1 - light)


def hang_notices(board):
    """A canvas in the world, on which 200 units are a metre long."""
    canvas = SceneObject("Notices").AddComponent(Canvas)
    canvas.renderMode = CanvasMode.World
    canvas.pixelsPerUnit = 2  # so that letters are sharp from nearby
    place = canvas.rectTransform
    place.SetParent(board, False)
    place.localPosition = Vector3(0, 1.65, -0.04)
    place.localScale = Vector3(0.005, 0.005, 0.005)
    place.sizeDelta = Vector2(600, 340)
    for language, x, tilt in ("zh", -145, 1.5), ("en", 145, -1):
        paper = add(Image, place, Vector2(x, 0), Vector2(266, 326))
        paper.sprite = picture("ui/atlases/board/paper.png")
        paper.transform.localEulerAngles = Vector3(0, 0, tilt)
        notice = add(MultiLanguageText, paper.transform, Vector2(0, -14), Vector2(238, 278), "notices/" + language, "ink")
        notice._EmojiData = Resources.Load("ui/icons.json", EmojiData)
        notice.fontSize = 27
        pin = add(Image, paper.transform, Vector2(0, 144), Vector2(26, 26))
        pin.sprite = picture("ui/atlases/board/pin.png")
        shade = add(Image, paper.transform, Vector2(0, 0), Vector2(272, 332))  # its edge is soft
        shade.sprite = paper.sprite
        shades.append(shade)


def add(kind, parent, place, size, text="", colour=""):
    thing = SceneObject(kind.__name__)
    thing.SetActive(False)  # a text asks for its content when it is first active
    element = thing.AddComponent(kind)
    element.raycastTarget = False  # a click goes to the board behind it
    if text:
        element._multiLanguageTextID = text
        element._ColorAreaKey = colour
    element.rectTransform.SetParent(parent, False)
    element.rectTransform.anchoredPosition = place
    element.rectTransform.sizeDelta = size
    thing.SetActive(True)
    return element


def picture(path):
    """A picture out of its atlas, so that all of them are drawn at once."""
    sprite, atlas = AtlasInformation.get_instance().GetInfo(path)
    return Resources.Load("UI/ImageTexturePacker/" + atlas, SpriteAtlas).GetSprite(sprite)

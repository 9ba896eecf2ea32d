"""The notices on the board by the shore. Their texts are in ui_api.py."""

from Ambrix.AssetBundles import AtlasInformation
from Ambrix.XMultilanguage import EmojiData, MultiLanguageText
from Engine import Color, Resources, SceneObject, SpriteAtlas, Vector2
from Engine.UI import Canvas, CanvasMode, Image
from vosk_math import Vector3

from sample import day

overlays = []  # dark images over the papers


def begin():
    board = SceneObject.Find("Notice Board")
    if board:
        create_notices(board.transform)


def tick(frame, now):
    """Darkens the papers to match the scene, because lights do not affect a canvas."""
    brightness = day.brightness() ** 1.5 * (1 - 0.4 * day.clouds)
    for overlay in overlays:
        overlay.color = Color(0, 0, 0, 1 - brightness)


def create_notices(board):
    """Creates the canvas on the board. 200 units are one meter."""
    canvas = SceneObject("Notices").AddComponent(Canvas)
    canvas.renderMode = CanvasMode.World
    canvas.pixelsPerUnit = 2  # keeps letters sharp at close range
    rect = canvas.rectTransform
    rect.SetParent(board, False)
    rect.localPosition = Vector3(0, 1.65, -0.04)
    rect.localScale = Vector3(0.005, 0.005, 0.005)
    rect.sizeDelta = Vector2(600, 340)
    for language, x, tilt in ("zh", -145, 1.5), ("en", 145, -1):
        paper = add_element(Image, rect, Vector2(x, 0), Vector2(266, 326))
        paper.sprite = load_sprite("ui/atlases/board/paper.png")
        paper.transform.localEulerAngles = Vector3(0, 0, tilt)
        notice = add_element(
            MultiLanguageText, paper.transform, Vector2(0, -14), Vector2(238, 278), "notices/" + language, "ink"
        )
        notice._EmojiData = Resources.Load("ui/icons.json", EmojiData)
        notice.fontSize = 27
        pin = add_element(Image, paper.transform, Vector2(0, 144), Vector2(26, 26))
        pin.sprite = load_sprite("ui/atlases/board/pin.png")
        overlay = add_element(Image, paper.transform, Vector2(0, 0), Vector2(272, 332))  # Its edges are soft.
        overlay.sprite = paper.sprite
        overlays.append(overlay)


def add_element(component_type, parent, position, size, text="", color=""):
    scene_object = SceneObject(component_type.__name__)
    # Keep the object inactive until the ID is set: a text loads its content when it is first activated.
    scene_object.SetActive(False)
    element = scene_object.AddComponent(component_type)
    element.raycastTarget = False  # Clicks go to the board behind the element.
    if text:
        element._multiLanguageTextID = text
        element._ColorAreaKey = color
    element.rectTransform.SetParent(parent, False)
    element.rectTransform.anchoredPosition = position
    element.rectTransform.sizeDelta = size
    scene_object.SetActive(True)
    return element


def load_sprite(path):
    """Returns a sprite from its atlas. All sprites of an atlas can be drawn together."""
    sprite, atlas = AtlasInformation.get_instance().GetInfo(path)
    return Resources.Load("UI/ImageTexturePacker/" + atlas, SpriteAtlas).GetSprite(sprite)

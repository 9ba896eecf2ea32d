"""C plays a short scene by a fire, and ends it before its time. H lets it stand still and go on."""

import game_manager
from Ambrix.AssetBundles import AssetSystem
from Engine import Color, Input, KeyCode, Object, SceneObject, Vector2
from Engine.Timelines import TimelineDirector
from Engine.UI import Canvas, Image
from ui.utils.ui_utils import line_at
from vosk_math import Vector3
from VoskEngine import TimelineHelper

from sample.elements import add, write

scene = {"helper": None, "subtitle": None}


def begin():
    canvas = SceneObject("Subtitles").AddComponent(Canvas)
    canvas.sortingOrder = 20
    shade = add(Image, canvas, Color(0, 0, 0, 0.55), Vector2(900, 64), Vector2(0, 70), corner=Vector2(0.5, 0))
    line = write(shade, "", Color(1, 0.97, 0.9))
    line.alignment = 4  # in the middle
    shade.sceneObject.SetActive(False)
    scene["subtitle"] = line
    game_manager.listen("fire_is_lit", light_fire)


def tick(frame, now):
    if Input.GetKeyDown(KeyCode.C):
        skip() if is_playing() else play()
    if Input.GetKeyDown(KeyCode.H) and is_playing():
        director = timeline()
        director.Play() if director.isPaused else director.Pause()
    text = line_at(timeline().time) if is_playing() else ""
    line = scene["subtitle"]
    line.text = text
    line.transform.parent.sceneObject.SetActive(bool(text))


def play():
    """The scene stands where there is room for its lights: away from those of the village."""
    if not scene["helper"]:
        place = SceneObject("Cut-in")
        place.transform.position = Vector3(0, 60, 0)
        scene["helper"] = place.AddComponent(TimelineHelper)
    scene["helper"].Setup("cutins/ByTheFire.json", True)


def skip():
    scene["helper"].SkipTimeline()


def is_playing():
    return bool(scene["helper"]) and scene["helper"].IsInPlaystate()


def timeline():
    return scene["helper"].timelineObject.GetComponent(TimelineDirector)


def light_fire(what):
    """The timeline calls for it. The flames are a part of the scene, so they end with it."""
    place = scene["helper"].timelineObject.transform.Find("Fire Place")
    flames = Object.Instantiate(AssetSystem.LoadAssetSync("effects/CampFire.json", SceneObject).AssetObject)
    flames.transform.SetParent(place, False)
    flames.transform.localPosition = Vector3(0, 0.15, 0)
    flames.SetLayerRecursively(place.sceneObject.layer, None)

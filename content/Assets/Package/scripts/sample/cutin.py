"""Two people talk by a fire at night. Press H to pause or continue, and C to end the scene."""

import game_manager
import ui_api
from Engine import Color, Input, KeyCode, Light, Object, SceneObject, Vector2
from Engine.Timelines import TimelineDirector
from Engine.UI import Alignment, Image
from ui.utils.ui_utils import line_at
from vosk_math import Vector3
from VoskEngine import TimelineHelper

from sample import day
from sample.assets import instantiate
from sample.elements import add_element, add_label, create_canvas
from sample.fires import flicker
from sample.messages import show_explanation

ENTRY = {"group": "stories", "en": "A scene by the fire", "zh": "火边的故事", "key": "C"}

scene = {}  # the timeline player, the subtitle and the time of day before the scene


def show():
    """Starts the scene high above the village, where it has room for its own lights."""
    if not scene:
        scene["subtitle"] = make_subtitle()
        game_manager.listen("fire_is_lit", light_fire)
    if "hour" not in scene:
        scene["hour"], day.clock["target"] = day.clock["target"], day.MIDNIGHT
        day.set_hour(day.MIDNIGHT)
    if "helper" not in scene:
        scene_root = SceneObject("Cut-in")
        scene_root.transform.position = Vector3(0, 60, 0)
        scene["helper"] = scene_root.AddComponent(TimelineHelper)
    scene["helper"].Setup("cutins/ByTheFire.json", True)


def leave():
    """Ends the scene. Destroying the helper also cancels a load in progress, which SkipTimeline would not do."""
    Object.Destroy(scene.pop("helper").sceneObject)
    restore_hour()


def restore_hour():
    """Returns to the time of day before the scene."""
    scene["has started"] = False
    if "hour" in scene:
        day.clock["target"] = scene.pop("hour")


def is_over():
    return not is_playing()


def is_playing():
    return "helper" in scene and scene["helper"].IsInPlaystate()


def tick(frame, now):
    if not scene:
        return
    text = ""
    if is_playing():
        scene["has started"] = True
        timeline().transform.Find("Firelight").sceneObject.GetComponent(Light).intensity = 3 * flicker(now)
        director = timeline().GetComponent(TimelineDirector)
        text = line_at(director.time)
        if text:  # The text has both languages, such as "你好。|Good evening."
            text = text.split("|")[ui_api.language == "en"]
            if text != scene["subtitle"].text:
                show_explanation({})  # The subtitle covers the explanation.
        if Input.GetKeyDown(KeyCode.H):
            director.Play() if director.isPaused else director.Pause()
    elif scene.get("has started"):  # The scene has ended automatically.
        restore_hour()
    scene["subtitle"].text = text
    scene["subtitle"].transform.parent.sceneObject.SetActive(bool(text))


def timeline():
    return scene["helper"].timelineObject


def make_subtitle():
    canvas = create_canvas("Subtitles", 20)
    background = add_element(Image, canvas, Color(0, 0, 0, 0.75), Vector2(852, 64), Vector2(0, 24), corner=Vector2(0.5, 0))
    label = add_label(background, "", Color(1, 0.97, 0.9))
    label.alignment = Alignment.MiddleCenter
    background.sceneObject.SetActive(False)
    return label


def light_fire(argument):
    """Adds the fire when the timeline requests it. The flames are a child of the scene, so they are destroyed with it. The
    request can still arrive in the frame in which the scene is ended."""
    if "helper" not in scene:
        return
    fireplace = timeline().transform.Find("Fire Place")
    flames = instantiate("effects/CampFire.json")
    flames.transform.SetParent(fireplace, False)
    flames.transform.localPosition = Vector3(0, 0.15, 0)
    flames.SetLayerRecursively(fireplace.sceneObject.layer, None)

"""Two people talk by a fire at night. H pauses the scene and lets it go on, C ends it."""

import game_manager
import ui_api
from Engine import Color, Input, KeyCode, Light, Object, SceneObject, Vector2
from Engine.Timelines import TimelineDirector
from Engine.UI import Alignment, Image
from ui.utils.ui_utils import line_at
from vosk_math import Vector3
from VoskEngine import TimelineHelper

from sample import day
from sample.assets import make
from sample.elements import add, screen, write
from sample.fires import flicker
from sample.telling import explain

ENTRY = {"group": "stories", "en": "A scene by the fire", "zh": "火边的故事", "key": "C"}

scene = {}  # what plays it, and the line at the bottom that shows what is said


def show():
    """The scene stands where there is room for its lights: away from those of the village."""
    if not scene:
        scene["subtitle"] = make_subtitle()
        game_manager.listen("fire_is_lit", light_fire)
    if "hour" not in scene:
        scene["hour"], day.clock["goal"] = day.clock["goal"], day.MIDNIGHT
        day.make(day.MIDNIGHT)
    if "helper" not in scene:
        place = SceneObject("Cut-in")
        place.transform.position = Vector3(0, 60, 0)
        scene["helper"] = place.AddComponent(TimelineHelper)
    scene["helper"].Setup("cutins/ByTheFire.json", True)


def leave():
    """Ends the story. One that is still being loaded does not come any more, which SkipTimeline would not see to."""
    Object.Destroy(scene.pop("helper").sceneObject)
    end_night()


def end_night():
    """The night was for the scene alone: the time runs on to the former hour."""
    scene["was seen"] = False
    if "hour" in scene:
        day.clock["goal"] = scene.pop("hour")


def is_over():
    return not is_playing()


def is_playing():
    return "helper" in scene and scene["helper"].IsInPlaystate()


def tick(frame, now):
    if not scene:
        return
    text = ""
    if is_playing():
        scene["was seen"] = True
        timeline().transform.Find("Firelight").sceneObject.GetComponent(Light).intensity = 3 * flicker(now)
        director = timeline().GetComponent(TimelineDirector)
        text = line_at(director.time)
        if text:  # in both languages, such as "你好。|Good evening."
            text = text.split("|")[ui_api.language == "en"]
            if text != scene["subtitle"].text:
                explain({})  # what people say takes its place
        if Input.GetKeyDown(KeyCode.H):
            director.Play() if director.isPaused else director.Pause()
    elif scene.get("was seen"):  # it has ended by itself
        end_night()
    scene["subtitle"].text = text
    scene["subtitle"].transform.parent.sceneObject.SetActive(bool(text))


def timeline():
    return scene["helper"].timelineObject


def make_subtitle():
    shade = add(Image, screen("Subtitles", 20), Color(0, 0, 0, 0.75), Vector2(852, 64), Vector2(0, 24), corner=Vector2(0.5, 0))
    line = write(shade, "", Color(1, 0.97, 0.9))
    line.alignment = Alignment.MiddleCenter
    shade.sceneObject.SetActive(False)
    return line


def light_fire(what):
    """The timeline calls for it, also in the frame in which it is ended. The flames are a part of the scene, so they end with it."""
    if "helper" not in scene:
        return
    place = timeline().transform.Find("Fire Place")
    flames = make("effects/CampFire.json")
    flames.transform.SetParent(place, False)
    flames.transform.localPosition = Vector3(0, 0.15, 0)
    flames.SetLayerRecursively(place.sceneObject.layer, None)

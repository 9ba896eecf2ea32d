"""Somebody for cameras to look at."""

from Engine import Camera
from Engine.Tweens import Ease, PathKind
from vosk_math import Vector3
from VoskEngine import CameraManager

from sample.picking import ground
from sample.shapes import add_thing, coloured, make_box

UP = Vector3(0, 1, 0)


def add_traveller(x, z, *colour):
    body = add_thing("Traveller", make_box(1), coloured(*colour))
    body.transform.localScale = Vector3(0.6, 1.8, 0.6)
    body.transform.position = ground(x, z) + UP
    return body


def send(traveller, *places):
    """Lets one go from place to place, each in two seconds."""
    points = [ground(x, z) + UP for x, z in places]
    traveller.transform.TweenPath(points, 2.0 * len(places), PathKind.CatmullRom, Ease.Linear)


def camera_manager():
    """It leads the main camera, by the mode that was added last."""
    camera = Camera.get_main().sceneObject
    return camera.GetComponent(CameraManager) or camera.AddComponent(CameraManager)

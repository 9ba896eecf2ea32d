"""W, A, S, D, Q and E move the camera, the arrow keys turn it. So does the mouse while its right button is held."""

from Engine import Camera, Input, KeyCode, Vector2
from Engine.Events import EventSystem
from VoskEngine import InputManager
from vosk_math import Vector3

from sample.elements import is_writing
from sample.picking import ground

EVERYWHERE = True  # also in the wide land

RIGHT = 1  # the button
STEEPEST = 85  # degrees
EYES = 0.4  # metres that they stay over the ground

turns = {"camera": False}  # what the right button does, which may have been pressed on a screen


def tick(frame, now):
    camera = Camera.get_main()
    if not camera:
        return
    if not is_writing():
        follow_keys(camera.transform, frame)
    if Input.GetMouseButtonDown(RIGHT):
        pointer = Input.get_mousePosition()
        turns["camera"] = not InputManager.IsPointerOverGameObject(Vector2(pointer.x, pointer.y))
    if Input.GetMouseButton(RIGHT) and turns["camera"]:
        turn(camera.transform, 2 * Input.GetAxis("Mouse X"), -2 * Input.GetAxis("Mouse Y"))


def follow_keys(camera, frame):
    way = Vector3(pressed(KeyCode.D, KeyCode.A), pressed(KeyCode.E, KeyCode.Q), pressed(KeyCode.W, KeyCode.S))
    if way.magnitude:
        camera.Translate(way * 8 * frame)
        stay_over_ground(camera)
    if not EventSystem.get_current().selected:  # otherwise arrows lead through a screen
        right, down = pressed(KeyCode.RightArrow, KeyCode.LeftArrow), pressed(KeyCode.DownArrow, KeyCode.UpArrow)
        turn(camera, 60 * frame * right, 60 * frame * down)


def turn(camera, right, down):
    """Turns the view by degrees. It stops before it looks straight up or down."""
    if right or down:
        angles = camera.eulerAngles
        pitch = (angles.x + 180) % 360 - 180
        camera.eulerAngles = Vector3(max(-STEEPEST, min(pitch + down, STEEPEST)), angles.y + right, angles.z)


def stay_over_ground(camera):
    place = camera.position
    lowest = ground(place.x, place.z, "Land/Ground").y + EYES
    if place.y < lowest:
        camera.position = Vector3(place.x, lowest, place.z)


def pressed(there, back):
    return Input.GetKey(there) - Input.GetKey(back)

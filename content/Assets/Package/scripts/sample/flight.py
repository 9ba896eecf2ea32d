"""W, A, S, D, Q and E move the camera, the arrow keys turn it. So does the mouse while its right button is held."""

from Engine import Camera, Input, KeyCode, Space, Vector2
from Engine.Events import EventSystem
from VoskEngine import InputManager
from vosk_math import Vector3

from sample.picking import ground

EVERYWHERE = True  # also in the wide land

RIGHT = 1  # the button
EYES = 0.4  # metres that they stay over the ground

turns = {"camera": False}  # what the right button does, which may have been pressed on a screen


def tick(frame, now):
    camera = Camera.get_main()
    if not camera:
        return
    way = Vector3(pressed(KeyCode.D, KeyCode.A), pressed(KeyCode.E, KeyCode.Q), pressed(KeyCode.W, KeyCode.S))
    if way.magnitude:
        camera.transform.Translate(way * 8 * frame)
        stay_over_ground(camera.transform)
    if not EventSystem.get_current().selected:  # otherwise arrows lead through a screen
        camera.transform.Rotate(Vector3(0, pressed(KeyCode.RightArrow, KeyCode.LeftArrow) * 60 * frame, 0), Space.World)
    if Input.GetMouseButtonDown(RIGHT):
        pointer = Input.get_mousePosition()
        turns["camera"] = not InputManager.IsPointerOverGameObject(Vector2(pointer.x, pointer.y))
    if Input.GetMouseButton(RIGHT) and turns["camera"]:
        camera.transform.Rotate(Vector3(0, 2 * Input.GetAxis("Mouse X"), 0), Space.World)
        camera.transform.Rotate(Vector3(-2 * Input.GetAxis("Mouse Y"), 0, 0))


def stay_over_ground(camera):
    place = camera.position
    lowest = ground(place.x, place.z, "Land/Ground").y + EYES
    if place.y < lowest:
        camera.position = Vector3(place.x, lowest, place.z)


def pressed(there, back):
    return Input.GetKey(there) - Input.GetKey(back)

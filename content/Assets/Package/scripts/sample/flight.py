"""W, A, S, D, Q and E move the camera, the arrow keys turn it. So does the mouse while its right button is held."""

from Engine import Camera, Input, KeyCode, Space
from Engine.Events import EventSystem
from vosk_math import Vector3

EVERYWHERE = True  # also in the wide land

RIGHT = 1  # the button


def tick(frame, now):
    camera = Camera.get_main()
    if not camera or EventSystem.get_current().selected:
        return  # keys go to a menu
    way = Vector3(pressed(KeyCode.D, KeyCode.A), pressed(KeyCode.E, KeyCode.Q), pressed(KeyCode.W, KeyCode.S))
    camera.transform.Translate(way * 8 * frame)
    camera.transform.Rotate(Vector3(0, pressed(KeyCode.RightArrow, KeyCode.LeftArrow) * 60 * frame, 0), Space.World)
    if Input.GetMouseButton(RIGHT):
        camera.transform.Rotate(Vector3(0, 2 * Input.GetAxis("Mouse X"), 0), Space.World)
        camera.transform.Rotate(Vector3(-2 * Input.GetAxis("Mouse Y"), 0, 0))


def pressed(there, back):
    return Input.GetKey(there) - Input.GetKey(back)

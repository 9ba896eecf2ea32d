"""W, A, S, D, Q and E move the camera, the arrow keys turn it."""

from Engine import Camera, Input, KeyCode, Space
from vosk_math import Vector3


def tick(frame, now):
    camera = Camera.get_main()
    if not camera:
        return
    way = Vector3(pressed(KeyCode.D, KeyCode.A), pressed(KeyCode.E, KeyCode.Q), pressed(KeyCode.W, KeyCode.S))
    camera.transform.Translate(way * 8 * frame)
    camera.transform.Rotate(Vector3(0, pressed(KeyCode.RightArrow, KeyCode.LeftArrow) * 60 * frame, 0), Space.World)


def pressed(there, back):
    return Input.GetKey(there) - Input.GetKey(back)

"""Move the camera with W, A, S, D, Q and E. Turn it with the arrow keys, or with the mouse while you hold its right button."""

from Engine import Camera, Input, KeyCode, Vector2
from Engine.Events import EventSystem
from VoskEngine import InputManager
from vosk_math import Vector3

from sample.elements import is_text_field_open
from sample.picking import find_ground

EVERYWHERE = True  # also in the open world

RIGHT_BUTTON = 1  # the index of the right mouse button
MAX_PITCH = 85  # degrees
MIN_HEIGHT = 0.4  # the minimum height of the camera above the ground in meters

# Whether the right button turns the camera; it does not if it was pressed over the user interface.
mouse_look = {"is_active": False}


def tick(frame, now):
    camera = Camera.get_main()
    if not camera:
        return
    if not is_text_field_open():
        follow_keys(camera.transform, frame)
    if Input.GetMouseButtonDown(RIGHT_BUTTON):
        pointer = Input.get_mousePosition()
        mouse_look["is_active"] = not InputManager.IsPointerOverGameObject(Vector2(pointer.x, pointer.y))
    if Input.GetMouseButton(RIGHT_BUTTON) and mouse_look["is_active"]:
        turn(camera.transform, 2 * Input.GetAxis("Mouse X"), -2 * Input.GetAxis("Mouse Y"))


def follow_keys(camera, frame):
    direction = Vector3(get_axis(KeyCode.D, KeyCode.A), get_axis(KeyCode.E, KeyCode.Q), get_axis(KeyCode.W, KeyCode.S))
    if direction.magnitude:
        camera.Translate(direction * 8 * frame)
        stay_above_ground(camera)
    if not EventSystem.get_current().selected:  # Otherwise the arrow keys select elements.
        right, down = get_axis(KeyCode.RightArrow, KeyCode.LeftArrow), get_axis(KeyCode.DownArrow, KeyCode.UpArrow)
        turn(camera, 60 * frame * right, 60 * frame * down)


def turn(camera, right, down):
    """Turns the view by angles in degrees. The pitch is limited."""
    if right or down:
        angles = camera.eulerAngles
        pitch = (angles.x + 180) % 360 - 180
        camera.eulerAngles = Vector3(max(-MAX_PITCH, min(pitch + down, MAX_PITCH)), angles.y + right, angles.z)


def stay_above_ground(camera):
    position = camera.position
    min_height = find_ground(position.x, position.z, "Land/Ground").y + MIN_HEIGHT
    if position.y < min_height:
        camera.position = Vector3(position.x, min_height, position.z)


def get_axis(positive, negative):
    return Input.GetKey(positive) - Input.GetKey(negative)

"""Balloons float over the village. A script builds them from points and colors."""

from math import cos, pi, sin

from Engine import Mesh
from vosk_math import Vector3

from sample.shapes import add_object, make_box, make_material

ENTRY = {"group": "nature", "en": "Balloons made of points", "zh": "用点拼成的气球", "position": (-20, 14, -20), "rotation": (-5, 30)}

GORES = 16  # the number of vertical strips of a balloon, in two alternating colors
ROWS = 12

balloons = []


def begin():
    envelope, basket = make_envelope(), make_box(0.32)
    cream, wicker = make_material(0.93, 0.88, 0.75), make_material(0.45, 0.3, 0.16)
    for center, size, color in (
        (Vector3(-8, 16, -8), 2.6, (0.8, 0.13, 0.1)),
        (Vector3(6, 20, 4), 2.4, (0.1, 0.3, 0.65)),
        (Vector3(-16, 24, 20), 2.8, (0.9, 0.55, 0.08)),
    ):
        balloon = add_object("Balloon", envelope, make_material(*color), cream).transform
        balloon.localScale = Vector3(size, size, size)
        basket_object = add_object("Basket", basket, wicker).transform
        basket_object.SetParent(balloon, False)
        basket_object.localPosition = Vector3(0, -1.55, 0)
        # The ropes connect the corners of the basket to the opening of the envelope.
        for x, z in (1, 1), (1, -1), (-1, 1), (-1, -1):
            rope = add_object("Rope", basket, wicker).transform
            rope.SetParent(balloon, False)
            rope.localPosition = Vector3(0.165 * x, -1.25, 0.165 * z)
            rope.localScale = Vector3(0.04, 1.1, 0.04)
            rope.localEulerAngles = Vector3(6 * z, 0, -6 * x)
        balloons.append((balloon, center))


def tick(frame, now):
    """Moves the balloons in the wind."""
    for balloon, center in balloons:
        phase = now * 0.3 + center.x
        balloon.position = center + Vector3(3 * sin(phase), sin(phase * 1.7), 2 * cos(phase))
        balloon.eulerAngles = Vector3(0, 5 * now, 0)


def make_envelope():
    """Creates the mesh of a balloon from rings of points, wide near the top and narrow at the opening."""
    mesh = Mesh()
    points = []
    for row in range(ROWS + 1):
        elevation = pi * (0.12 + 0.88 * row / ROWS)  # from the opening at the bottom to the top
        height = -cos(elevation)
        radius = sin(elevation) * (1.0 if height > 0 else 1.0 + 0.25 * height)
        angles = [2 * pi * gore / GORES for gore in range(GORES + 1)]
        points += [Vector3(radius * cos(angle), height * 1.2, radius * sin(angle)) for angle in angles]
    mesh.vertices = points
    mesh.subMeshCount = 2  # one for each color
    for color in range(2):
        triangles = []
        for row in range(ROWS):
            for gore in range(color, GORES, 2):
                a = row * (GORES + 1) + gore
                b = a + GORES + 1
                triangles += [a, b, a + 1, a + 1, b, b + 1]
        mesh.SetTriangles(triangles, color)
    mesh.RecalculateNormals()
    mesh.RecalculateBounds()
    return mesh

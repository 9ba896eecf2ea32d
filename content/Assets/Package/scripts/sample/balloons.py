"""Balloons float over the village. A script has made them from nothing but points and colours."""

from math import cos, pi, sin

from Engine import Mesh
from vosk_math import Vector3

from sample.shapes import add_thing, coloured, make_box

ENTRY = {"group": "nature", "en": "Balloons made of points", "zh": "用点拼成的气球", "place": (-20, 14, -20), "turn": (-5, 30)}

GORES = 16  # the strips that a balloon is sewn from, in two colours by turns
ROWS = 12

balloons = []


def begin():
    envelope, basket = make_envelope(), make_box(0.32)
    cream, wicker = coloured(0.93, 0.88, 0.75), coloured(0.45, 0.3, 0.16)
    for home, size, colour in (
        (Vector3(-8, 16, -8), 2.6, (0.8, 0.13, 0.1)),
        (Vector3(6, 20, 4), 2.4, (0.1, 0.3, 0.65)),
        (Vector3(-16, 24, 20), 2.8, (0.9, 0.55, 0.08)),
    ):
        balloon = add_thing("Balloon", envelope, coloured(*colour), cream).transform
        balloon.localScale = Vector3(size, size, size)
        below = add_thing("Basket", basket, wicker).transform
        below.SetParent(balloon, False)
        below.localPosition = Vector3(0, -1.55, 0)
        for x, z in (1, 1), (1, -1), (-1, 1), (-1, -1):  # the corners, from which ropes lead to the mouth of the envelope
            rope = add_thing("Rope", basket, wicker).transform
            rope.SetParent(balloon, False)
            rope.localPosition = Vector3(0.165 * x, -1.25, 0.165 * z)
            rope.localScale = Vector3(0.04, 1.1, 0.04)
            rope.localEulerAngles = Vector3(6 * z, 0, -6 * x)
        balloons.append((balloon, home))


def tick(frame, now):
    """The wind moves them."""
    for balloon, home in balloons:
        phase = now * 0.3 + home.x
        balloon.position = home + Vector3(3 * sin(phase), sin(phase * 1.7), 2 * cos(phase))
        balloon.eulerAngles = Vector3(0, 5 * now, 0)


def make_envelope():
    """Rings of points, wide near the top and narrow at the mouth, with triangles between them."""
    mesh = Mesh()
    points = []
    for row in range(ROWS + 1):
        angle = pi * (0.12 + 0.88 * row / ROWS)  # from the mouth, at the bottom, to the crown
        height = -cos(angle)
        radius = sin(angle) * (1.0 if height > 0 else 1.0 + 0.25 * height)
        turns = [2 * pi * gore / GORES for gore in range(GORES + 1)]
        points += [Vector3(radius * cos(turn), height * 1.2, radius * sin(turn)) for turn in turns]
    mesh.vertices = points
    mesh.subMeshCount = 2  # one for each colour
    for colour in range(2):
        triangles = []
        for row in range(ROWS):
            for gore in range(colour, GORES, 2):
                a = row * (GORES + 1) + gore
                b = a + GORES + 1
                triangles += [a, b, a + 1, a + 1, b, b + 1]
        mesh.SetTriangles(triangles, colour)
    mesh.RecalculateNormals()
    mesh.RecalculateBounds()
    return mesh

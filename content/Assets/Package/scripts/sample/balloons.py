"""Balloons, made by a script from nothing but points and colours."""

from math import cos, pi, sin

from Engine import Color, Material, Mesh, MeshFilter, MeshRenderer, SceneObject, Shader
from vosk_math import Vector3

balloons = []

GORES = 16  # the strips that a balloon is sewn from, in two colours by turns
ROWS = 12

lit = Shader.Find("Objects/Lit")


def make_envelope():
    """The mesh of a balloon: rings of points, wide near the top and narrow at the mouth."""
    mesh = Mesh()
    points = []
    for row in range(ROWS + 1):
        angle = pi * (0.12 + 0.88 * row / ROWS)  # from the mouth, at the bottom, to the crown
        height = -cos(angle)
        radius = sin(angle) * (1.0 if height > 0 else 1.0 + 0.25 * height)
        points += [
            Vector3(radius * cos(2 * pi * gore / GORES), height * 1.2, radius * sin(2 * pi * gore / GORES))
            for gore in range(GORES + 1)
        ]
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


def make_basket():
    """A box: every side has its own four points, so that its edges are sharp."""
    mesh = Mesh()
    points, triangles = [], []
    for side in (Vector3(1, 0, 0), Vector3(0, 1, 0), Vector3(0, 0, 1)):
        for outward in (side, side * -1):
            along = Vector3(outward.y, outward.z, outward.x)
            across = Vector3.Cross(outward, along)
            first = len(points)
            points += [(outward + along * u + across * v) * 0.16 for u, v in ((-1, -1), (1, -1), (1, 1), (-1, 1))]
            triangles += [first, first + 1, first + 2, first, first + 2, first + 3]
    mesh.vertices = points
    mesh.triangles = triangles
    mesh.RecalculateNormals()
    return mesh


def paint(red, green, blue):
    material = Material(lit)
    material.color = Color(red, green, blue)
    return material


def show(name, mesh, *materials):
    """Something that can be seen: a scene object, a mesh for its shape and a renderer that draws it."""
    thing = SceneObject(name)
    thing.AddComponent(MeshFilter).sharedMesh = mesh
    thing.AddComponent(MeshRenderer).sharedMaterials = materials
    return thing


class Balloon:
    envelope, basket = make_envelope(), make_basket()
    cream, wicker = paint(0.93, 0.88, 0.75), paint(0.45, 0.3, 0.16)

    def __init__(self, home, size, colour):
        self.home = home
        self.body = show("Balloon", self.envelope, colour, self.cream)
        self.body.transform.localScale = Vector3(size, size, size)
        basket = show("Basket", self.basket, self.wicker)
        basket.transform.SetParent(self.body.transform, False)
        basket.transform.localPosition = Vector3(0, -1.55, 0)

    def drift(self, seconds):
        phase = seconds * 0.3 + self.home.x
        self.body.transform.position = self.home + Vector3(3 * sin(phase), sin(phase * 1.7), 2 * cos(phase))
        self.body.transform.eulerAngles = Vector3(0, 5 * seconds, 0)


def begin():
    balloons.append(Balloon(Vector3(-8, 16, -8), 2.6, paint(0.8, 0.13, 0.1)))
    balloons.append(Balloon(Vector3(6, 20, 4), 2.4, paint(0.1, 0.3, 0.65)))
    balloons.append(Balloon(Vector3(-16, 24, 20), 2.8, paint(0.9, 0.55, 0.08)))


def tick(frame, now):
    for balloon in balloons:
        balloon.drift(now)

"""Things that scripts make from nothing but points and colours."""

from Engine import Color, Material, Mesh, MeshFilter, MeshRenderer, SceneObject, Shader
from vosk_math import Vector3


def add_thing(name, mesh, *materials):
    """Something that can be seen: a scene object, a mesh for its shape and a renderer that draws it."""
    thing = SceneObject(name)
    thing.AddComponent(MeshFilter).sharedMesh = mesh
    thing.AddComponent(MeshRenderer).sharedMaterials = materials
    return thing


def coloured(red, green, blue, shader="Objects/Lit", opacity=1):
    material = Material(Shader.Find(shader))
    material.color = Color(red, green, blue, opacity)
    return material


def make_box(size):
    """A cube. Every side has its own four points, so that its edges are sharp."""
    mesh = Mesh()
    points, triangles = [], []
    for side in (Vector3(1, 0, 0), Vector3(0, 1, 0), Vector3(0, 0, 1)):
        for outward in (side, side * -1):
            along = Vector3(outward.y, outward.z, outward.x)
            across = Vector3.Cross(outward, along)
            first = len(points)
            points += [(outward + along * u + across * v) * (size / 2) for u, v in ((-1, -1), (1, -1), (1, 1), (-1, 1))]
            triangles += [first, first + 1, first + 2, first, first + 2, first + 3]
    mesh.vertices = points
    mesh.triangles = triangles
    mesh.RecalculateNormals()
    mesh.RecalculateBounds()
    return mesh

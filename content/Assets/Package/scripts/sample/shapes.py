"""Functions that create objects from points and colors."""

from Engine import Color, Material, Mesh, MeshFilter, MeshRenderer, SceneObject, Shader
from vosk_math import Vector3


def add_object(name, mesh, *materials):
    """Creates a scene object with a mesh and a renderer."""
    scene_object = SceneObject(name)
    scene_object.AddComponent(MeshFilter).sharedMesh = mesh
    scene_object.AddComponent(MeshRenderer).sharedMaterials = materials
    return scene_object


def make_material(red, green, blue, shader="Objects/Lit", opacity=1):
    material = Material(Shader.Find(shader))
    material.color = Color(red, green, blue, opacity)
    return material


def make_box(size):
    """Creates a cube. Each side has its own four vertices, which keeps the edges sharp."""
    mesh = Mesh()
    points, triangles = [], []
    for side in (Vector3(1, 0, 0), Vector3(0, 1, 0), Vector3(0, 0, 1)):
        for outward in (side, side * -1):
            tangent = Vector3(outward.y, outward.z, outward.x)
            bitangent = Vector3.Cross(outward, tangent)
            first = len(points)
            points += [(outward + tangent * u + bitangent * v) * (size / 2) for u, v in ((-1, -1), (1, -1), (1, 1), (-1, 1))]
            triangles += [first, first + 1, first + 2, first, first + 2, first + 3]
    mesh.vertices = points
    mesh.triangles = triangles
    mesh.RecalculateNormals()
    mesh.RecalculateBounds()
    return mesh

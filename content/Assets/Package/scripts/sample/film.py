"""A film on the wall of a house, with its sound."""

from Ambrix.AssetBundles import AssetSystem
from Engine import Material, Mesh, MeshFilter, MeshRenderer, RenderTexture, SceneObject, Shader, Vector2
from Engine.Video import VideoClip, VideoPlayer
from vosk_math import Vector3

WIDTH, HEIGHT = 4.4, 2.475


def make_sheet():
    """A sheet that hangs flat and is seen from its +x side."""
    mesh = Mesh()
    mesh.vertices = [Vector3(0, HEIGHT * v, WIDTH * (u - 0.5)) for u, v in ((0, 0), (0, 1), (1, 1), (1, 0))]
    mesh.uv = [Vector2(0, 0), Vector2(0, 1), Vector2(1, 1), Vector2(1, 0)]
    mesh.triangles = [0, 1, 2, 0, 2, 3]
    mesh.RecalculateNormals()
    mesh.RecalculateBounds()
    return mesh


def begin():
    house = SceneObject.Find("House 1")
    clip = AssetSystem.LoadAssetSync("sample/films/Clock.mp4", VideoClip).AssetObject
    if not house or not clip:
        return  # the sample is made without the film where ffmpeg is missing
    picture = RenderTexture(clip.width, clip.height, 0)
    sheet = SceneObject("Film")
    sheet.transform.SetParent(house.transform, False)
    sheet.transform.localPosition = Vector3(4.6, 1, 0)
    sheet.AddComponent(MeshFilter).sharedMesh = make_sheet()
    material = Material(Shader.Find("Objects/Unlit"))
    material.mainTexture = picture
    sheet.AddComponent(MeshRenderer).sharedMaterial = material

    player = sheet.AddComponent(VideoPlayer)
    player.clip = clip
    player.targetTexture = picture
    player.isLooping = True
    player.near, player.far = 4, 40  # metres in which it is heard
    player.Play()

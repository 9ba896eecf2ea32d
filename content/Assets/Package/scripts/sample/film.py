"""A film on the wall of a house. You hear it better when you come nearer."""

from Engine import Material, Mesh, MeshFilter, MeshRenderer, RenderTexture, SceneObject, Shader, Vector2
from Engine.Video import VideoClip, VideoPlayer
from vosk_math import Vector3

from sample.assets import load

ENTRY = {"group": "stories", "en": "A film on the wall", "zh": "墙上的电影", "place": (-2.5, 5, 7.9), "turn": (0, 60)}

WIDTH, HEIGHT = 4.4, 2.475

players = []


def missing():
    from shutil import which  # takes a moment, which the start of the game need not wait for

    return None if which("ffmpeg") else "ffmpeg"


def show():
    if not players:
        players.append(hang(load("sample/films/Clock.mp4", VideoClip)))
    players[0].sceneObject.SetActive(True)
    players[0].Play()


def leave():
    players[0].sceneObject.SetActive(False)


def hang(clip):
    picture = RenderTexture(640, 360, 0)  # as large as the film: who asks a clip for its size has to wait
    sheet = SceneObject("Film")
    sheet.transform.SetParent(SceneObject.Find("House 1").transform, False)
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
    return player


def make_sheet():
    """It is seen from its +x side."""
    mesh = Mesh()
    mesh.vertices = [Vector3(0, HEIGHT * v, WIDTH * (u - 0.5)) for u, v in ((0, 0), (0, 1), (1, 1), (1, 0))]
    mesh.uv = [Vector2(0, 0), Vector2(0, 1), Vector2(1, 1), Vector2(1, 0)]
    mesh.triangles = [0, 1, 2, 0, 2, 3]
    mesh.RecalculateNormals()
    mesh.RecalculateBounds()
    return mesh

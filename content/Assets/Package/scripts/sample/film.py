"""A film on the wall of a house. Come closer to hear it better."""

from Engine import Material, Mesh, MeshFilter, MeshRenderer, RenderTexture, SceneObject, Shader, Vector2
from Engine.Video import VideoClip, VideoPlayer
from vosk_math import Vector3

from sample.assets import load

ENTRY = {"group": "stories", "en": "A film on the wall", "zh": "墙上的电影", "position": (-2.5, 5, 7.9), "rotation": (0, 60)}

WIDTH, HEIGHT = 4.4, 2.475

players = []


def missing():
    from shutil import which  # Import it here to keep the start of the game fast.

    return None if which("ffmpeg") else "ffmpeg"


def show():
    if not players:
        players.append(create_player(load("sample/films/Clock.mp4", VideoClip)))
    players[0].sceneObject.SetActive(True)
    players[0].Play()


def leave():
    players[0].sceneObject.SetActive(False)


def create_player(clip):
    texture = RenderTexture(640, 360, 0)  # the size of the film; reading the size from the clip would block
    screen = SceneObject("Film")
    screen.transform.SetParent(SceneObject.Find("House 1").transform, False)
    screen.transform.localPosition = Vector3(4.6, 1, 0)
    screen.AddComponent(MeshFilter).sharedMesh = create_mesh()
    material = Material(Shader.Find("Objects/Unlit"))
    material.mainTexture = texture
    screen.AddComponent(MeshRenderer).sharedMaterial = material

    player = screen.AddComponent(VideoPlayer)
    player.clip = clip
    player.targetTexture = texture
    player.isLooping = True
    player.near, player.far = 4, 40  # the distances in meters at which the sound starts to fade and ends
    return player


def create_mesh():
    """Creates the mesh of the screen, which faces +x."""
    mesh = Mesh()
    mesh.vertices = [Vector3(0, HEIGHT * v, WIDTH * (u - 0.5)) for u, v in ((0, 0), (0, 1), (1, 1), (1, 0))]
    mesh.uv = [Vector2(0, 0), Vector2(0, 1), Vector2(1, 1), Vector2(1, 0)]
    mesh.triangles = [0, 1, 2, 0, 2, 3]
    mesh.RecalculateNormals()
    mesh.RecalculateBounds()
    return mesh

"""F5 shows where the ground is free, and how the land is divided so that scripts find people quickly."""

from Engine import Object, Ray, Resources, SceneObject
from vosk_math import Vector3
from VoskEngine import PixelMeshTextureData, QuadTreeDebugManager

from sample.picking import look
from sample.villagers import people

ENTRY = {"group": "tools", "en": "How the land is divided", "zh": "地块划分", "key": "F5", "place": (21, 34, -22), "turn": (50, 0)}

SIDE, CORNER = 128.0, (-40.0, -44.0)  # metres: the land that is divided
LEVELS = 4  # each part has four smaller ones
GRID = 48  # metres along each side, where the free ground is looked for
WELL = 21.0, 4.7

things = {}


def show():
    free = PixelMeshTextureData()
    x, z = WELL[0] - GRID / 2, WELL[1] - GRID / 2
    free.InitPixelMeshData(x, z, GRID, GRID, 1, bytes(is_free(x + i, z + k) for i in range(GRID) for k in range(GRID)))
    tree = Object.Instantiate(Resources.Load("views/QuadTree.json", SceneObject))
    tree.transform.position = Vector3(0, 6.5, 0)  # right above the grass
    QuadTreeDebugManager.Init(tree, SIDE, SIDE, CORNER[0] + SIDE / 2, CORNER[1] + SIDE / 2, LEVELS)
    things.update(free=free, tree=tree)


def is_free(x, z):
    """Whatever stands there is hit above the ground, which is 4 m high around the well."""
    hit = look(Ray(Vector3(x + 0.5, 100, z + 0.5), Vector3(0, -1, 0)))
    return bool(hit) and abs(hit.point.y - 4) < 1.5


def leave():
    things["free"].Release()
    Object.Destroy(things["tree"])
    things.clear()


def tick(frame, now):
    if not things:
        return
    nodes, units = [0] * sum(4**level for level in range(LEVELS + 1)), []
    for number, person in enumerate(people):
        place = person.body.transform.position
        units += [number, 0, mark(nodes, place), 0.6, place.x, place.y - 7, place.z]
    well = [1, 3.0, WELL[0], -3.0, WELL[1]]
    QuadTreeDebugManager.SetData(things["tree"], nodes, units, [], well, [])


def mark(nodes, place):
    """Notes the parts of the land that somebody is in, and tells the level of the smallest one."""
    node, size = 0, SIDE
    x, z = place.x - CORNER[0], place.z - CORNER[1]
    if not (0 <= x < SIDE and 0 <= z < SIDE):
        return 0
    nodes[0] = 1
    for _ in range(LEVELS):
        size /= 2
        right, far = x >= size, z >= size
        x, z = x - size * right, z - size * far
        node = 4 * node + (2 if far else 4) - (not right)
        nodes[node] = 1
    return LEVELS

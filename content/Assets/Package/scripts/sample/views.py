"""Press F5 to see where people can walk, and how the map is divided to find people quickly."""

from Engine import Object, Ray, Resources, SceneObject
from vosk_math import Vector3
from VoskEngine import PixelMeshTextureData, QuadTreeDebugManager

from sample.picking import cast_ray
from sample.villagers import people

ENTRY = {
    "group": "tools",
    "en": "Show the map divisions",
    "zh": "地块划分",
    "key": "F5",
    "position": (21, 34, -22),
    "rotation": (50, 0),
}

MAP_SIZE, MAP_CORNER = 128.0, (-40.0, -44.0)  # the size and the corner of the divided area in meters
LEVELS = 4  # Each level divides a square into four.
GRID_SIZE = 48  # the size in meters of the area that is checked for obstacles
WELL = 21.0, 4.7

objects = {}


def show():
    free_ground = PixelMeshTextureData()
    x, z = WELL[0] - GRID_SIZE / 2, WELL[1] - GRID_SIZE / 2
    cells = bytes(is_free(x + i, z + k) for i in range(GRID_SIZE) for k in range(GRID_SIZE))
    free_ground.InitPixelMeshData(x, z, GRID_SIZE, GRID_SIZE, 1, cells)
    tree = Object.Instantiate(Resources.Load("views/QuadTree.json", SceneObject))
    tree.transform.position = Vector3(0, 6.5, 0)  # just above the grass
    QuadTreeDebugManager.Init(tree, MAP_SIZE, MAP_SIZE, MAP_CORNER[0] + MAP_SIZE / 2, MAP_CORNER[1] + MAP_SIZE / 2, LEVELS)
    objects.update(free_ground=free_ground, tree=tree)


def is_free(x, z):
    """Returns whether the ground is free of objects. Around the well the ground is 4 m high, so any higher hit is an object."""
    hit = cast_ray(Ray(Vector3(x + 0.5, 100, z + 0.5), Vector3(0, -1, 0)))
    return bool(hit) and abs(hit.point.y - 4) < 1.5


def leave():
    objects["free_ground"].Release()
    Object.Destroy(objects["tree"])
    objects.clear()


def tick(frame, now):
    if not objects:
        return
    nodes, units = [0] * sum(4**level for level in range(LEVELS + 1)), []
    for index, person in enumerate(people):
        position = person.body.transform.position
        units += [index, 0, mark_nodes(nodes, position), 0.6, position.x, position.y - 7, position.z]
    well = [1, 3.0, WELL[0], -3.0, WELL[1]]
    QuadTreeDebugManager.SetData(objects["tree"], nodes, units, [], well, [])


def mark_nodes(nodes, position):
    """Marks all squares that contain a position. Returns the level of the smallest one."""
    node, size = 0, MAP_SIZE
    x, z = position.x - MAP_CORNER[0], position.z - MAP_CORNER[1]
    if not (0 <= x < MAP_SIZE and 0 <= z < MAP_SIZE):
        return 0
    nodes[0] = 1
    for _ in range(LEVELS):
        size /= 2
        right, upper = x >= size, z >= size
        x, z = x - size * right, z - size * upper
        node = 4 * node + (2 if upper else 4) - (not right)
        nodes[node] = 1
    return LEVELS

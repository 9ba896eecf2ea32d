// How far it is to the surface of an object, by the bricks of its mesh: the box around the mesh is a grid of cells, and those near the
// surface have a brick of 8 x 8 x 8 distances. Needs FieldObjects.glsl and MaxDistance.
uniform sampler3D MeshSDFBricksAtlas;
readonly buffer MeshSDFBricksOffsetTable { int slots[]; };

const float BrickSize = 8.0;
const int SolidCell = -2; // it has no brick and lies within the mesh; -1: it lies outside

struct Bricks
{
    mat3 toMesh;
    vec3 position;
    vec3 scale;
    vec3 low;
    vec3 high;
    vec3 cell; // size of a cell
    vec3 voxel; // size of a voxel
    ivec3 count;
    int table;
    float longest; // the distance that the largest number stands for
    bool isStretched;
};

// Turns about z, then x, then y.
mat3 Turned(vec3 degrees)
{
    vec3 s = sin(radians(degrees));
    vec3 c = cos(radians(degrees));
    mat3 aboutZ = mat3(c.z, s.z, 0.0, -s.z, c.z, 0.0, 0.0, 0.0, 1.0);
    mat3 aboutX = mat3(1.0, 0.0, 0.0, 0.0, c.x, s.x, 0.0, -s.x, c.x);
    mat3 aboutY = mat3(c.y, 0.0, -s.y, 0.0, 1.0, 0.0, s.y, 0.0, c.y);
    return aboutY * aboutX * aboutZ;
}

Bricks BricksOf(uint object)
{
    Bricks b;
    b.toMesh = transpose(Turned(VectorOf(object, Rotation)));
    b.position = VectorOf(object, Position);
    b.scale = VectorOf(object, Scale);
    b.low = VectorOf(object, MeshBox);
    b.high = VectorOf(object, MeshBox + 3u);
    b.count = ivec3(NumbersOf(object, Cells));
    b.table = int(objects[object * ObjectSize + OffsetInTable]);
    vec3 size = b.high - b.low;
    b.cell = size / vec3(b.count);
    b.voxel = size / (vec3(b.count) * (BrickSize - 1.0) - 2.0);
    b.longest = max(size.x, max(size.y, size.z));
    vec3 stretch = abs(b.scale);
    b.isStretched = max(stretch.x, max(stretch.y, stretch.z)) > 1.01 * min(stretch.x, min(stretch.y, stretch.z));
    return b;
}

vec3 ToMesh(Bricks b, vec3 place) { return b.toMesh * (place - b.position) / b.scale; }

int SlotOf(Bricks b, ivec3 cell) { return slots[b.table + cell.x + b.count.x * (cell.y + b.count.y * cell.z)]; }

// The distance in the mesh's own space, at a place in a brick that is counted in voxels.
float ReadBrick(Bricks b, int slot, vec3 inBrick)
{
    vec3 texel = vec3(slot & 0xFFFF, slot >> 16, 0.0) * BrickSize + clamp(inBrick, 0.5, BrickSize - 0.5);
    float stored = textureLod(MeshSDFBricksAtlas, texel / vec3(textureSize(MeshSDFBricksAtlas, 0)), 0.0).r;
    return (2.0 * stored - 1.0) * b.longest;
}

// The distance in the scene.
float DistanceInBrick(Bricks b, int slot, ivec3 cell, vec3 place)
{
    vec3 centre = b.low + (vec3(cell) + 0.5) * b.cell;
    vec3 inBrick = (place - centre) / b.voxel + BrickSize * 0.5;
    float distance = ReadBrick(b, slot, inBrick);
    // It is as much longer as the mesh is stretched towards the surface.
    vec3 slope = vec3(0.0);
    for (int axis = 0; axis < 3 && b.isStretched; axis++)
    {
        vec3 beside = inBrick;
        beside[axis] += inBrick[axis] > BrickSize * 0.5 ? -1.0 : 1.0;
        slope[axis] = (ReadBrick(b, slot, beside) - distance) / b.voxel[axis];
    }
    // Between two faces the slope is lost; then it is at least as far as where the mesh is stretched least.
    vec3 stretch = abs(b.scale);
    return distance * (length(slope) > 0.05 ? length(slope) / length(slope / b.scale) : min(stretch.x, min(stretch.y, stretch.z)));
}

// Goes from a place in a cell without a brick along the axes to the nearest brick. Gives how far that is, at most a voxel.
float GoToBrick(Bricks b, inout vec3 place, inout ivec3 cell, inout int slot)
{
    float nearest = MaxDistance;
    vec3 start = place;
    ivec3 first = cell;
    for (int i = 0; i < 6; i++)
    {
        int axis = i >> 1;
        int step = (i & 1) * 2 - 1;
        ivec3 next = first;
        for (next[axis] += step; next[axis] >= 0 && next[axis] < b.count[axis]; next[axis] += step)
        {
            vec3 face = start;
            face[axis] = b.low[axis] + b.cell[axis] * float(next[axis] + (step < 0 ? 1 : 0));
            float way = abs((face[axis] - start[axis]) * b.scale[axis]);
            if (way >= nearest)
                break;
            int found = SlotOf(b, next);
            if (found < 0)
                continue;
            nearest = way;
            place = face;
            cell = next;
            slot = found;
            break;
        }
    }
    return nearest;
}

// The distance in the scene from a place in the mesh's space; beyond a voxel it does not matter how far it is. Where the processor draws,
// both sides of a branch are computed, so there is only one place that reads bricks.
float DistanceTo(Bricks b, vec3 place)
{
    vec3 read = clamp(place, b.low, b.high);
    float way = length((place - read) * b.scale);
    if (way >= MaxDistance)
        return MaxDistance;
    ivec3 cell = clamp(ivec3((read - b.low) / b.cell), ivec3(0), b.count - 1);
    int own = SlotOf(b, cell);
    int slot = own;
    if (own < 0)
        way += GoToBrick(b, read, cell, slot);
    float distance = DistanceInBrick(b, slot, cell, read);
    if (own >= 0)
        return way + distance;
    // There is no surface in the cell, so all of it is on one side.
    distance = min(way + abs(distance), MaxDistance);
    return own == SolidCell ? -distance : distance;
}

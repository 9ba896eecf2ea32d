// Signed distances to a mesh. The bounding box of the mesh is a grid of cells, and each cell near the surface has a brick of 8
// x 8 x 8 distances. Requires FieldObjects.glsl and MaxDistance.
uniform sampler3D MeshSDFBricksAtlas;
readonly buffer MeshSDFBricksOffsetTable { int slots[]; };

const float BrickSize = 8.0;
const int SolidCell = -2; // a cell without a brick inside the mesh; -1 is a cell without a brick outside of it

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
    float maxDistance; // the largest distance that can be stored
    bool isStretched;
};

// Returns a rotation about z, then x, then y.
mat3 RotationMatrix(vec3 degrees)
{
    vec3 s = sin(radians(degrees));
    vec3 c = cos(radians(degrees));
    mat3 aboutZ = mat3(c.z, s.z, 0.0, -s.z, c.z, 0.0, 0.0, 0.0, 1.0);
    mat3 aboutX = mat3(1.0, 0.0, 0.0, 0.0, c.x, s.x, 0.0, -s.x, c.x);
    mat3 aboutY = mat3(c.y, 0.0, -s.y, 0.0, 1.0, 0.0, s.y, 0.0, c.y);
    return aboutY * aboutX * aboutZ;
}

Bricks ReadBricks(uint object)
{
    Bricks b;
    b.toMesh = transpose(RotationMatrix(ReadVector(object, Rotation)));
    b.position = ReadVector(object, Position);
    b.scale = ReadVector(object, Scale);
    b.low = ReadVector(object, MeshBox);
    b.high = ReadVector(object, MeshBox + 3u);
    b.count = ivec3(ReadIntegers(object, Cells));
    b.table = int(objects[object * ObjectSize + OffsetInTable]);
    vec3 size = b.high - b.low;
    b.cell = size / vec3(b.count);
    b.voxel = size / (vec3(b.count) * (BrickSize - 1.0) - 2.0);
    b.maxDistance = max(size.x, max(size.y, size.z));
    vec3 stretch = abs(b.scale);
    b.isStretched = max(stretch.x, max(stretch.y, stretch.z)) > 1.01 * min(stretch.x, min(stretch.y, stretch.z));
    return b;
}

vec3 ToMesh(Bricks b, vec3 position) { return b.toMesh * (position - b.position) / b.scale; }

int BrickSlot(Bricks b, ivec3 cell) { return slots[b.table + cell.x + b.count.x * (cell.y + b.count.y * cell.z)]; }

// Returns the distance in mesh space. The position in the brick is in voxels.
float ReadBrick(Bricks b, int slot, vec3 inBrick)
{
    vec3 texel = vec3(slot & 0xFFFF, slot >> 16, 0.0) * BrickSize + clamp(inBrick, 0.5, BrickSize - 0.5);
    float stored = textureLod(MeshSDFBricksAtlas, texel / vec3(textureSize(MeshSDFBricksAtlas, 0)), 0.0).r;
    return (2.0 * stored - 1.0) * b.maxDistance;
}

// Returns the distance in world space.
float DistanceInBrick(Bricks b, int slot, ivec3 cell, vec3 position)
{
    vec3 center = b.low + (vec3(cell) + 0.5) * b.cell;
    vec3 inBrick = (position - center) / b.voxel + BrickSize * 0.5;
    float distance = ReadBrick(b, slot, inBrick);
    // Correct the distance for the scale of the object in the direction of the surface.
    vec3 slope = vec3(0.0);
    for (int axis = 0; axis < 3 && b.isStretched; axis++)
    {
        vec3 neighbor = inBrick;
        neighbor[axis] += inBrick[axis] > BrickSize * 0.5 ? -1.0 : 1.0;
        slope[axis] = (ReadBrick(b, slot, neighbor) - distance) / b.voxel[axis];
    }
    // Between two faces the gradient is close to zero. Use the smallest scale there.
    vec3 stretch = abs(b.scale);
    return distance * (length(slope) > 0.05 ? length(slope) / length(slope / b.scale)
        : min(stretch.x, min(stretch.y, stretch.z)));
}

// Moves a position from a cell without a brick along the axes to the nearest brick. Returns the distance moved, at most
// MaxDistance.
float MoveToBrick(Bricks b, inout vec3 position, inout ivec3 cell, inout int slot)
{
    float nearest = MaxDistance;
    vec3 start = position;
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
            float distance = abs((face[axis] - start[axis]) * b.scale[axis]);
            if (distance >= nearest)
                break;
            int nextSlot = BrickSlot(b, next);
            if (nextSlot < 0)
                continue;
            nearest = distance;
            position = face;
            cell = next;
            slot = nextSlot;
            break;
        }
    }
    return nearest;
}

// Returns the distance in world space from a position in mesh space, at most MaxDistance. Bricks are only read at one place in
// the code, because software rendering computes both sides of a branch.
float DistanceTo(Bricks b, vec3 position)
{
    vec3 nearest = clamp(position, b.low, b.high);
    float outside = length((position - nearest) * b.scale);
    if (outside >= MaxDistance)
        return MaxDistance;
    ivec3 cell = clamp(ivec3((nearest - b.low) / b.cell), ivec3(0), b.count - 1);
    int cellSlot = BrickSlot(b, cell);
    int slot = cellSlot;
    if (cellSlot < 0)
        outside += MoveToBrick(b, nearest, cell, slot);
    float distance = DistanceInBrick(b, slot, cell, nearest);
    if (cellSlot >= 0)
        return outside + distance;
    // A cell without a brick contains no surface, so it is completely inside or outside.
    distance = min(outside + abs(distance), MaxDistance);
    return cellSlot == SolidCell ? -distance : distance;
}

// The objects in the field of distances.
readonly buffer InputSDFData { uint objects[]; };

const uint ObjectSize = 26u; // numbers
const uint OffsetInTable = 0u;
const uint Cells = 1u;
const uint SceneBox = 4u;
const uint MeshBox = 10u;
const uint Position = 16u;
const uint Rotation = 19u;
const uint Scale = 22u;

uvec3 NumbersOf(uint object, uint member)
{
    uint i = object * ObjectSize + member;
    return uvec3(objects[i], objects[i + 1u], objects[i + 2u]);
}

vec3 VectorOf(uint object, uint member) { return uintBitsToFloat(NumbersOf(object, member)); }

bool IsObjectNear(uint object, vec3 centre, vec3 extent)
{
    vec3 position = VectorOf(object, Position);
    vec3 low = position + VectorOf(object, SceneBox);
    vec3 high = position + VectorOf(object, SceneBox + 3u);
    return AreNear(centre, extent, low, high, sqrt(InfluenceRadiusSq));
}

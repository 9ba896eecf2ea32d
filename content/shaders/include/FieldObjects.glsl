// The objects of the distance field.
readonly buffer InputSDFData { uint objects[]; };

const uint ObjectSize = 26u; // the number of 32-bit values per object
const uint OffsetInTable = 0u;
const uint Cells = 1u;
const uint SceneBox = 4u;
const uint MeshBox = 10u;
const uint Position = 16u;
const uint Rotation = 19u;
const uint Scale = 22u;

uvec3 ReadIntegers(uint object, uint member)
{
    uint i = object * ObjectSize + member;
    return uvec3(objects[i], objects[i + 1u], objects[i + 2u]);
}

vec3 ReadVector(uint object, uint member) { return uintBitsToFloat(ReadIntegers(object, member)); }

bool IsObjectNear(uint object, vec3 center, vec3 extent)
{
    vec3 position = ReadVector(object, Position);
    vec3 low = position + ReadVector(object, SceneBox);
    vec3 high = position + ReadVector(object, SceneBox + 3u);
    return AreBoxesNear(center, extent, low, high, sqrt(InfluenceRadiusSq));
}

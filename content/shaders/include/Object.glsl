// The object that is drawn. Vertex shaders ask for it directly; one whose fragment shader wants it too calls
// PassObject() first.
struct ObjectData
{
    mat4 objectToWorld;
    uint lights0; // eight light numbers, a byte each, the strongest in the lowest byte
    uint lights1;
    uint lightCount;
    uint renderingLayerMask;
    vec4 lightmapScaleOffset; // for one of a batch of instances its own values
    uint previous; // entry in PreviousMatrices; 0: the object has not moved
    uint number; // its entry in Objects; only DrawnObjects know it
    uvec2 lightShares; // how much the object gets of each light, a byte each
};

layout(std430) readonly buffer Objects { ObjectData objects[]; };
layout(std430) readonly buffer Instances { uint instances[]; };

#ifdef VERTEX
flat out uint objectIndex;
flat out uvec3 objectLamps; // eight light numbers, and how many of them count
flat out uvec2 objectLampShares;

#ifdef DRAWN_OBJECTS
// The objects of the instances that are being drawn, seven vectors each.
layout(std140) uniform DrawnObjects { vec4 drawnObjects[DRAWN_OBJECTS * 7]; };

ObjectData Object()
{
    int first = CurrentInstance % DRAWN_OBJECTS * 7;
    mat4 place = mat4(drawnObjects[first], drawnObjects[first + 1], drawnObjects[first + 2], drawnObjects[first + 3]);
    uvec4 lights = floatBitsToUint(drawnObjects[first + 4]);
    uvec4 rest = floatBitsToUint(drawnObjects[first + 6]);
    return ObjectData(place, lights.x, lights.y, lights.z, lights.w, drawnObjects[first + 5], rest.x, rest.y, rest.zw);
}

uint CurrentObject() { return Object().number; }
#else
uint CurrentObject() { return instances[CurrentInstance]; }
ObjectData Object() { return objects[CurrentObject()]; }
#endif

uvec3 ObjectLamps()
{
    ObjectData o = Object();
    return uvec3(o.lights0, o.lights1, o.lightCount);
}

uvec2 ObjectLampShares() { return Object().lightShares; }

void PassObject()
{
    objectIndex = CurrentObject();
    objectLamps = ObjectLamps();
    objectLampShares = ObjectLampShares();
}
#else
flat in uint objectIndex;
flat in uvec3 objectLamps;
flat in uvec2 objectLampShares;

uint CurrentObject() { return objectIndex; }
ObjectData Object() { return objects[objectIndex]; }
uvec3 ObjectLamps() { return objectLamps; }
uvec2 ObjectLampShares() { return objectLampShares; }
#endif

// What the program has given this one of a batch of instances.
vec4 InstanceValues() { return Object().lightmapScaleOffset; }

mat4 ObjectToWorld() { return Object().objectToWorld; }

// -1 for a matrix that mirrors, otherwise 1, also where it makes things flat.
float SideOf(mat3 matrix) { return determinant(matrix) < 0.0 ? -1.0 : 1.0; }

// For normals under any scale, mirrored ones included: the cofactors of the matrix, not normalised.
mat3 NormalMatrix(mat4 matrix)
{
    mat3 m = mat3(matrix);
    return mat3(cross(m[1], m[2]), cross(m[2], m[0]), cross(m[0], m[1])) * SideOf(m);
}

mat3 ObjectToWorldNormal() { return NormalMatrix(ObjectToWorld()); }

uint ObjectLight(uint i)
{
    uvec3 lamps = ObjectLamps();
    return ((i < 4u ? lamps.x : lamps.y) >> (8u * (i & 3u))) & 255u;
}

// What the object gets of that light. Among more than eight lamps the faintest fade out before others take their place.
float ObjectLightShare(uint i)
{
    uvec2 shares = ObjectLampShares();
    return float(((i < 4u ? shares.x : shares.y) >> (8u * (i & 3u))) & 255u) / 255.0;
}

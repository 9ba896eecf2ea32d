// The data of the object that is drawn. Vertex shaders can read it directly. If the fragment shader reads it, too, the vertex
// shader must call PassObject().
struct ObjectData
{
    mat4 objectToWorld;
    uint lights0; // eight light indices with one byte each, the strongest light in the lowest byte
    uint lights1;
    uint lightCount;
    uint renderingLayerMask;
    vec4 lightmapScaleOffset; // can contain custom values for each instance of a batch
    uint previous; // the index in PreviousMatrices; 0 if the object has not moved
    uint index; // the index in Objects; only set in DrawnObjects
    uvec2 lightWeights; // the intensity of each of the eight lights, one byte each
};

layout(std430) readonly buffer Objects { ObjectData objects[]; };
layout(std430) readonly buffer Instances { uint instances[]; };

#ifdef VERTEX
flat out uint objectIndex;
flat out uvec3 objectLights; // eight light indices, and the number of lights
flat out uvec2 objectLightWeights;

#ifdef DRAWN_OBJECTS
// The objects of the current instances, seven vectors each.
layout(std140) uniform DrawnObjects { vec4 drawnObjects[DRAWN_OBJECTS * 7]; };

ObjectData Object()
{
    int first = CurrentInstance % DRAWN_OBJECTS * 7;
    mat4 toWorld = mat4(drawnObjects[first], drawnObjects[first + 1], drawnObjects[first + 2], drawnObjects[first + 3]);
    uvec4 lights = floatBitsToUint(drawnObjects[first + 4]);
    uvec4 rest = floatBitsToUint(drawnObjects[first + 6]);
    return ObjectData(toWorld, lights.x, lights.y, lights.z, lights.w, drawnObjects[first + 5], rest.x, rest.y, rest.zw);
}

uint CurrentObject() { return Object().index; }
#else
uint CurrentObject() { return instances[CurrentInstance]; }
ObjectData Object() { return objects[CurrentObject()]; }
#endif

uvec3 ObjectLights()
{
    ObjectData o = Object();
    return uvec3(o.lights0, o.lights1, o.lightCount);
}

uvec2 ObjectLightWeights() { return Object().lightWeights; }

void PassObject()
{
    objectIndex = CurrentObject();
    objectLights = ObjectLights();
    objectLightWeights = ObjectLightWeights();
}
#else
flat in uint objectIndex;
flat in uvec3 objectLights;
flat in uvec2 objectLightWeights;

uint CurrentObject() { return objectIndex; }
ObjectData Object() { return objects[objectIndex]; }
uvec3 ObjectLights() { return objectLights; }
uvec2 ObjectLightWeights() { return objectLightWeights; }
#endif

// Returns the custom values of the current instance.
vec4 InstanceValues() { return Object().lightmapScaleOffset; }

mat4 ObjectToWorld() { return Object().objectToWorld; }

// Returns -1 for a mirroring matrix, otherwise 1, including matrices that flatten the object.
float MirrorSign(mat3 matrix) { return determinant(matrix) < 0.0 ? -1.0 : 1.0; }

// Returns the matrix for normals, which works for any scale, including mirroring. The results are not normalized.
mat3 NormalMatrix(mat4 matrix)
{
    mat3 m = mat3(matrix);
    return mat3(cross(m[1], m[2]), cross(m[2], m[0]), cross(m[0], m[1])) * MirrorSign(m);
}

mat3 ObjectToWorldNormal() { return NormalMatrix(ObjectToWorld()); }

uint ObjectLight(uint i)
{
    uvec3 lights = ObjectLights();
    return ((i < 4u ? lights.x : lights.y) >> (8u * (i & 3u))) & 255u;
}

// Returns the intensity of a light for this object, from 0 to 1. If more than eight lights are in range, the weakest fade out
// before others replace them.
float ObjectLightWeight(uint i)
{
    uvec2 weights = ObjectLightWeights();
    return float(((i < 4u ? weights.x : weights.y) >> (8u * (i & 3u))) & 255u) / 255.0;
}

// The channels of a mesh. One that the mesh lacks reads (0, 0, 0, 1); colour reads white, normals point up.
layout(location = 0) in vec3 inPosition;
layout(location = 1) in vec3 inNormal;
layout(location = 2) in vec4 inTangent; // w: -1 when the bitangent is mirrored
layout(location = 3) in vec4 inColor;
layout(location = 4) in vec4 inUV0;
layout(location = 5) in vec4 inUV1;
layout(location = 6) in vec4 inUV2;
layout(location = 7) in vec4 inUV3;
layout(location = 8) in vec4 inUV4;
layout(location = 9) in vec4 inUV5;
layout(location = 10) in vec4 inUV6;
layout(location = 11) in vec4 inUV7;
layout(location = 12) in vec4 inBoneWeights;
layout(location = 13) in uvec4 inBoneIndices;
layout(location = 14) in vec3 inLastPosition; // in the last frame; the same as inPosition unless the program moved the vertex

// The vertex attributes. Missing attributes are (0, 0, 0, 1), missing colors are white, and missing normals point up.
layout(location = 0) in vec3 inPosition;
layout(location = 1) in vec3 inNormal;
layout(location = 2) in vec4 inTangent; // w: -1 for a mirrored bitangent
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
// The position in the previous frame; only differs from inPosition if the client has moved the vertex.
layout(location = 14) in vec3 inLastPosition;

// What is the same for everything that one camera draws. The values are global properties of these names; the engine
// keeps the block filled, so setting one in mid-frame reaches the draws after it and no others.
layout(std140) uniform Camera
{
    // Set with the command buffer's view and projection: vertices go through these.
    mat4 _ViewMatrix;
    mat4 _ProjectionMatrix;
    mat4 _ViewProjectionMatrix;
    mat4 _InverseViewMatrix;
    mat4 _InverseProjectionMatrix;
    mat4 _InverseViewProjectionMatrix;
    mat4 _PreviousViewMatrix;
    mat4 _PreviousProjectionMatrix;
    mat4 _PreviousViewProjectionMatrix;

    // The camera's own, whatever a pass draws with.
    mat4 _CameraProjectionMatrix;
    mat4 _InverseCameraProjectionMatrix;
    mat4 _WorldToCameraMatrix;
    mat4 _CameraToWorldMatrix;
    mat4 nbrp_MatrixVP;
    mat4 nbrp_MatrixNoJitterVP;
    mat4 nbrp_MatrixInvVP;
    mat4 nbrp_MatrixP;
    mat4 nbrp_MatrixInvP;
    mat4 nbrp_MatrixV;
    mat4 nbrp_MatrixInvV;
    mat4 nbrp_MatrixPreVP;
    mat4 _ScreenToWorld[2];
    vec4 _CameraWorldClipPlanes[6];

    vec4 _WorldSpaceCameraPos; // xyz
    vec4 _ProjectionParams; // 1, near, far, 1 / far
    vec4 _ZBufferParams; // 1 - far / near, far / near, both / far
    vec4 _OrthoParams; // half width, half height, 0, 1 when orthographic
    vec4 _ScreenParams; // width, height, 1 + 1 / width, 1 + 1 / height
    vec4 _ScaledScreenParams;
    vec4 _ScreenSize; // width, height, 1 / width, 1 / height

    vec4 _BillboardNormal;
    vec4 _BillboardTangent;

    vec4 _Eye; // where the view looks from
};

// Where a place in the world comes to lie on the screen. What counts is how far it is from the eye: far from the middle of the world
// the places themselves are too large for the matrix, and the picture would tremble.
vec4 OnScreen(vec3 position) { return _ViewProjectionMatrix * vec4(position - _Eye.xyz, 0.0) + _ProjectionMatrix[3]; }

// How far before the eye something lies that has this depth, 0 to 1.
float DistanceOf(float depth) { return 1.0 / (_ZBufferParams.z * depth + _ZBufferParams.w); }

// Where in the world something is that the picture shows at this place, 0 to 1, with this depth.
vec3 PlaceOf(vec2 uv, float depth)
{
    vec4 place = nbrp_MatrixInvVP * vec4(vec3(uv, depth) * 2.0 - 1.0, 1.0);
    return place.xyz / place.w;
}

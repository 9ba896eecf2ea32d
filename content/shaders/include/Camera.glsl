// The properties of the current camera. They are global properties with these names. The engine keeps the block up to date, so
// a change within a frame only affects later draw calls.
layout(std140) uniform Camera
{
    // Set by the view and projection of the command buffer. Vertices are transformed with these matrices.
    mat4 _ViewMatrix;
    mat4 _ProjectionMatrix;
    mat4 _ViewProjectionMatrix;
    mat4 _InverseViewMatrix;
    mat4 _InverseProjectionMatrix;
    mat4 _InverseViewProjectionMatrix;
    mat4 _PreviousViewMatrix;
    mat4 _PreviousProjectionMatrix;
    mat4 _PreviousViewProjectionMatrix;

    // The matrices of the camera itself, regardless of the command buffer.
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
    vec4 _ProjectionParams; // 1 - far / near, far / near, and both divided by far
    vec4 _ZBufferParams; // 1 - far / near, far / near, both / far
    vec4 _OrthoParams; // half width, half height, 0, 1 for an orthographic camera
    vec4 _ScreenParams; // width, height, 1 + 1 / width, 1 + 1 / height
    vec4 _ScaledScreenParams;
    vec4 _ScreenSize; // width, height, 1 / width, 1 / height

    vec4 _BillboardNormal;
    vec4 _BillboardTangent;

    vec4 _Eye; // the position of the current view
};

// Transforms a world position to clip space. It subtracts the camera position first, because world positions far from the
// origin are too imprecise for the full matrix and vertices would jitter.
vec4 WorldToClip(vec3 position) { return _ViewProjectionMatrix * vec4(position - _Eye.xyz, 0.0) + _ProjectionMatrix[3]; }

// Returns the view distance for a depth from 0 to 1.
float ViewDistance(float depth) { return 1.0 / (_ZBufferParams.z * depth + _ZBufferParams.w); }

// Returns the world position of a screen position and a depth, both from 0 to 1.
vec3 WorldPosition(vec2 uv, float depth)
{
    vec4 position = nbrp_MatrixInvVP * vec4(vec3(uv, depth) * 2.0 - 1.0, 1.0);
    return position.xyz / position.w;
}

// Passes that only need the position of the object: for shadow maps, the depth prepass and motion vectors.
@pass ShadowCaster
@tag LightMode ShadowCaster
@cull _Cull
@clip _ShadowClip
@colormask 0

@vertex
uniform vec4 _ShadowBias; // offsets along the light direction and along the normal, both at most 0
uniform vec4 _LightDirection; // to the light
uniform vec4 _LightPosition;

void main()
{
    mat4 toWorld = VertexToWorld();
    vec3 position = MovedVertex((toWorld * vec4(inPosition, 1.0)).xyz);
    vec3 normal = normalize(NormalMatrix(toWorld) * inNormal);
    vec3 toLight = _CASTING_PUNCTUAL_LIGHT_SHADOW ? normalize(_LightPosition.xyz - position) : _LightDirection.xyz;
    float slant = 1.0 - clamp(dot(toLight, normal), 0.0, 1.0);
    position += toLight * _ShadowBias.x + normal * (slant * _ShadowBias.y);
    pointUV = inUV0.xy;
    gl_Position = _CASTING_PUNCTUAL_LIGHT_SHADOW
        ? _ProjectionMatrix * vec4(mat3(_ViewMatrix) * (position - _LightPosition.xyz), 1.0)
        : WorldToClip(position);
}

@fragment
void main()
{
#ifdef CUTS_SHADOWS
    CutShadow(pointUV);
#else
    CutOut(Point(vec3(0.0), vec3(0.0), vec4(0.0), vec4(1.0), pointUV));
#endif
}

@pass DepthOnly
@tag LightMode DepthOnly
@cull _Cull
@colormask 0

@vertex
void main()
{
    pointUV = inUV0.xy;
    pointPosition = MovedVertex((VertexToWorld() * vec4(inPosition, 1.0)).xyz);
    gl_Position = WorldToClip(pointPosition);
}

// The depth pass must cut out exactly the same pixels as the color passes. Pixels with depth but without color would be holes.
@fragment
void main() { CutOut(Point(pointPosition, vec3(0.0), vec4(0.0), vec4(1.0), pointUV)); }

@pass MotionVectors
@tag LightMode MotionVectors
@cull _Cull
@depth LessEqual keep

@vertex
#include "Reprojection.glsl"
layout(std430) readonly buffer PreviousMatrices { mat4 previousMatrices[]; };
out vec4 currentClip;
out vec4 previousClip;

void main()
{
    uint previous = Object().previous;
#ifdef POSES_VERTICES
    // Skip vertices of static people, because calculating their poses is expensive. Most people in a crowd stand still.
    if (previous == 0u)
    {
        gl_Position = vec4(0.0);
        return;
    }
#endif
    mat4 objectBefore = previous == 0u ? ObjectToWorld() : previousMatrices[previous];
    // Use the current pose for the previous frame, too. Pose changes are small compared to the movement of the character.
    mat4 pose = VertexPose();
    vec3 unmoved = (ObjectToWorld() * pose * vec4(inPosition, 1.0)).xyz;
    vec3 before = (objectBefore * pose * vec4(inLastPosition, 1.0)).xyz;
    vec3 position = MovedVertex(unmoved);
    pointUV = inUV0.xy;
    // Wind and waves are slow and are ignored.
    gl_Position = currentClip = WorldToClip(position);
    previousClip = _Reprojection * WorldToClip(before + position - unmoved);
}

@fragment
#include "Reprojection.glsl"
in vec4 currentClip;
in vec4 previousClip;
out vec2 motion; // in fractions of the screen

void main()
{
    CutOut(Point(vec3(0.0), vec3(0.0), vec4(0.0), vec4(1.0), pointUV));
    motion = (currentClip.xy / currentClip.w - previousClip.xy / previousClip.w) * 0.5 + _Jitter.xy;
}

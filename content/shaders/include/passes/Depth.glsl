// Passes that only want to know where the object is: for lights' shadow maps, for the depth before colour, for its motion.
@pass ShadowCaster
@tag LightMode ShadowCaster
@cull _Cull
@clip _ShadowClip
@colormask 0

@vertex
uniform vec4 _ShadowBias; // along the light, along the normal; both at most 0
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
        : OnScreen(position);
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
    gl_Position = OnScreen(pointPosition);
}

// Exactly what the colour passes cut out: where depth is left without colour there is a hole.
@fragment
void main() { CutOut(Point(pointPosition, vec3(0.0), vec4(0.0), vec4(1.0), pointUV)); }

@pass MotionVectors
@tag LightMode MotionVectors
@cull _Cull
@depth LessEqual keep

@vertex
#include "Reprojection.glsl"
layout(std430) readonly buffer PreviousMatrices { mat4 previousMatrices[]; };
out vec4 placeNow;
out vec4 placeBefore;

void main()
{
    uint previous = Object().previous;
#ifdef POSES_VERTICES
    // Most people of a crowd stand, and finding their poses is most of the work.
    if (previous == 0u)
    {
        gl_Position = vec4(0.0);
        return;
    }
#endif
    mat4 objectBefore = previous == 0u ? ObjectToWorld() : previousMatrices[previous];
    // A pose changes slowly beside the way that its figure goes.
    mat4 pose = VertexPose();
    vec3 unmoved = (ObjectToWorld() * pose * vec4(inPosition, 1.0)).xyz;
    vec3 before = (objectBefore * pose * vec4(inLastPosition, 1.0)).xyz;
    vec3 position = MovedVertex(unmoved);
    pointUV = inUV0.xy;
    // Wind and waves are slow enough to count as standing still.
    gl_Position = placeNow = OnScreen(position);
    placeBefore = _Reprojection * OnScreen(before + position - unmoved);
}

@fragment
#include "Reprojection.glsl"
in vec4 placeNow;
in vec4 placeBefore;
out vec2 motion; // in parts of the picture

void main()
{
    CutOut(Point(vec3(0.0), vec3(0.0), vec4(0.0), vec4(1.0), pointUV));
    motion = (placeNow.xy / placeNow.w - placeBefore.xy / placeBefore.w) * 0.5 + _Jitter.xy;
}

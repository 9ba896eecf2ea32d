// The render state and the vertex stage of user interface passes: double-sided, blended over existing pixels, and limited by
// stencil masks.
@tag LightMode SRPDefaultUnlit
@cull off
@depth LessEqual keep
@blend SrcAlpha OneMinusSrcAlpha One OneMinusSrcAlpha
@stencil ref=_Stencil read=_StencilReadMask write=_StencilWriteMask compare=Equal pass=Replace

@vertex
#include "Vertex.glsl"
out vec4 tint; // straight alpha, linear
out vec2 uv;
out vec4 uv1;
out vec3 position;

void main()
{
    // Vertex colors are in sRGB, but blending is linear.
    tint = vec4(SrgbToLinear(inColor.rgb), inColor.a);
    uv = inUV0.xy;
    uv1 = inUV1;
    position = (ObjectToWorld() * vec4(inPosition, 1.0)).xyz;
    gl_Position = WorldToClip(position);
}

@fragment
in vec4 tint;
in vec2 uv;
in vec4 uv1;
in vec3 position;
out vec4 color;

// Applies fog and haze to elements in the scene.
vec4 ApplySceneAir(vec4 texel) { return _IN_SCENE ? vec4(ApplyAir(texel.rgb, position), texel.a) : texel; }

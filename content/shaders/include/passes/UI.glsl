// The state and the vertex stage of a pass of the UI: seen from both sides, over what is there, where the masks allow it.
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
    // Colours of the UI are picked as seen; light adds up.
    tint = vec4(SeenToLight(inColor.rgb), inColor.a);
    uv = inUV0.xy;
    uv1 = inUV1;
    position = (ObjectToWorld() * vec4(inPosition, 1.0)).xyz;
    gl_Position = OnScreen(position);
}

@fragment
in vec4 tint;
in vec2 uv;
in vec4 uv1;
in vec3 position;
out vec4 color;

// What stands in the scene has air before it.
vec4 InPlace(vec4 picture) { return _IN_SCENE ? vec4(ThroughAir(picture.rgb, position), picture.a) : picture; }

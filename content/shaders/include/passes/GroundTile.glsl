// Paints a tile with the ground that BlendGround tells.
@pass PreBlend
@tag LightMode BakeToVirtualTexture
@depth off
@include "FullScreen.glsl"
#include "PaintedSlope.glsl"
uniform vec4 _WorldPos; // x, z, and how much of the world the tile shows
layout(location = 0) out vec4 groundColor;
layout(location = 1) out vec4 groundShape;

void main()
{
    Ground g = BlendGround(_WorldPos.xy + uv * _WorldPos.zw);
    groundColor = vec4(sqrt(g.albedo), 1.0);
    groundShape = vec4(PaintedSlope(g.slope, uv), g.smoothness, 1.0);
}

// Paints a tile with the heights of the ground's own mesh, seen from above: the highest counts.
@pass BakeHeightToVirtualTexture
@tag LightMode BakeToVirtualTexture
@depth off
@cull off
@blend One One
@blendop Max

@vertex
out float height;

void main()
{
    vec3 place = (ObjectToWorld() * vec4(inPosition, 1.0)).xyz;
    height = place.y;
    gl_Position = OnScreen(place);
}

@fragment
in float height;
uniform vec4 _HeightInfoUniform; // z: how high the ground rises, w: from where
layout(location = 0) out float part;

void main() { part = (height - _HeightInfoUniform.w) / max(_HeightInfoUniform.z, 1e-6); }

// Bakes the material of BlendGround into a terrain tile.
@pass PreBlend
@tag LightMode BakeToVirtualTexture
@depth off
@include "FullScreen.glsl"
#include "PaintedSlope.glsl"
uniform vec4 _WorldPos; // xy: the world position (x, z) of the tile, zw: its size
layout(location = 0) out vec4 groundColor;
layout(location = 1) out vec4 groundShape;

void main()
{
    Ground g = BlendGround(_WorldPos.xy + uv * _WorldPos.zw);
    groundColor = vec4(sqrt(g.albedo), 1.0);
    groundShape = vec4(PaintedSlope(g.slope, uv), g.smoothness, 1.0);
}

// Bakes the height of the terrain mesh into a tile, from above. The highest value is kept.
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
    vec3 position = (ObjectToWorld() * vec4(inPosition, 1.0)).xyz;
    height = position.y;
    gl_Position = WorldToClip(position);
}

@fragment
in float height;
uniform vec4 _HeightInfoUniform; // z: the height range, w: the minimum height
layout(location = 0) out float relativeHeight;

void main() { relativeHeight = (height - _HeightInfoUniform.w) / max(_HeightInfoUniform.z, 1e-6); }

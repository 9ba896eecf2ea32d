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

// A decal or a road on ground that is drawn from tiles: it is painted into them, and nowhere else. The vertices' alpha says how much of
// the ground it covers.
@property texture2D _AlbedoMap = white
@property texture2D _NormalMap = normal
@property float _Alpha = 1
@property float _NormalScale = 1
@property float _Roughness = 0.8

@pass PreBlend
@tag LightMode BakeToVirtualTexture
@depth off
@cull off
@blend SrcAlpha OneMinusSrcAlpha Zero One
#include "Camera.glsl"
#include "Object.glsl"

@vertex
#include "Vertex.glsl"
out vec2 uv;
out float cover;

void main()
{
    uv = inUV0.xy;
    cover = inColor.a;
    gl_Position = _ViewProjectionMatrix * ObjectToWorld() * vec4(inPosition, 1.0);
}

@fragment
in vec2 uv;
in float cover;
layout(location = 0) out vec4 groundColor;
layout(location = 1) out vec4 groundShape;

void main()
{
    vec4 color = texture(_AlbedoMap, uv);
    float alpha = color.a * cover * _Alpha;
    // A normal map tells slopes along its own axes, the ground along x and z: to the right and up in the tile.
    vec2 slope = texture(_NormalMap, uv).xy * 2.0 - 1.0;
    vec2 right = dFdx(uv), up = dFdy(uv);
    slope = vec2(dot(slope, right), dot(slope, up)) * inversesqrt(max(abs(right.x * up.y - right.y * up.x), 1e-12));
    groundColor = vec4(color.rgb, alpha);
    groundShape = vec4(slope * _NormalScale * 0.5 + 0.5, 1.0 - _Roughness, alpha);
}

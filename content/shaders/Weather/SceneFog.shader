// The scene fog over all opaque objects.
@property color _FogVolume0Color = 0 0 0 0
@property color _FogVolume1Color = 0 0 0 0
@property color _FogVolume2Color = 0 0 0 0
@property vector _FogVolume0Origin = 0 0 0 1 // screen position, distance and size
@property vector _FogVolume1Origin = 0 0 0 1
@property vector _FogVolume2Origin = 0 0 0 1
@property textureCube _SkyboxCubemap = white
@switches FOG_VOLUMES FOG_SKYBOX
#include "Camera.glsl"
#ifndef VERTEX
#include "Air.glsl"

vec4 AddFogClouds(vec3 screenPosition, vec4 air)
{
    air = CombineAir(FogCloud(screenPosition, _FogVolume0Origin, _FogVolume0Color), air);
    air = CombineAir(FogCloud(screenPosition, _FogVolume1Origin, _FogVolume1Color), air);
    return CombineAir(FogCloud(screenPosition, _FogVolume2Origin, _FogVolume2Color), air);
}
#endif

@pass Fog
@depth off
@blend One SrcAlpha Zero One
@include "Behind.glsl"
out vec4 color;

void main()
{
    float depth = DepthAt(uv);
    if (depth == 1.0)
        discard;
    vec3 ray = ViewRay(depth);
    vec3 tint = g_SceneFogColor.rgb;
    if (FOG_SKYBOX)
        tint *= FogSkyColor(_SkyboxCubemap, ray);
    color = SceneFog(ray, tint);
    if (FOG_VOLUMES)
        color = AddFogClouds(ScreenPosition(ray), color);
}

// The sky is drawn after opaque objects and already contains the scene fog, so only the fog clouds are added.
@pass CloudsBeforeSky
@depth off
@blend One SrcAlpha Zero One
@include "Behind.glsl"
out vec4 color;

void main()
{
    if (DepthAt(uv) < 1.0)
        discard;
    color = AddFogClouds(vec3(uv, 1e6), vec4(0.0, 0.0, 0.0, 1.0));
}

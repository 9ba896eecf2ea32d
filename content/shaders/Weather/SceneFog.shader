// The scene's fog over all solid things.
@property color _FogVolume0Color = 0 0 0 0
@property color _FogVolume1Color = 0 0 0 0
@property color _FogVolume2Color = 0 0 0 0
@property vector _FogVolume0Origin = 0 0 0 1 // where it is in the picture, how far away, and how large
@property vector _FogVolume1Origin = 0 0 0 1
@property vector _FogVolume2Origin = 0 0 0 1
@property textureCube _SkyboxCubemap = white
@switches FOG_VOLUMES FOG_SKYBOX
#include "Camera.glsl"
#ifndef VERTEX
#include "Air.glsl"

vec4 CloudsBefore(vec3 seen, vec4 air)
{
    air = Before(CloudBefore(seen, _FogVolume0Origin, _FogVolume0Color), air);
    air = Before(CloudBefore(seen, _FogVolume1Origin, _FogVolume1Color), air);
    return Before(CloudBefore(seen, _FogVolume2Origin, _FogVolume2Color), air);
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
    vec3 way = WayTo(depth);
    vec3 tint = g_SceneFogColor.rgb;
    if (FOG_SKYBOX)
        tint *= SkyInFog(_SkyboxCubemap, way);
    color = SceneFog(way, tint);
    if (FOG_VOLUMES)
        color = CloudsBefore(SeenAt(way), color);
}

// The sky is drawn later than solid things, and has its fog already.
@pass CloudsBeforeSky
@depth off
@blend One SrcAlpha Zero One
@include "Behind.glsl"
out vec4 color;

void main()
{
    if (DepthAt(uv) < 1.0)
        discard;
    color = CloudsBefore(vec3(uv, 1e6), vec4(0.0, 0.0, 0.0, 1.0));
}

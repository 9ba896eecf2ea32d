// The scene's fog over all solid things.
@property color _FogVolume0Color = 0 0 0 0
@property color _FogVolume1Color = 0 0 0 0
@property color _FogVolume2Color = 0 0 0 0
@property vector _FogVolume0Origin = 0 0 0 1 // where it is in the picture, how far away, and how large
@property vector _FogVolume1Origin = 0 0 0 1
@property vector _FogVolume2Origin = 0 0 0 1
@property textureCube _SkyboxCubemap = white
@switches FOG_VOLUMES FOG_SKYBOX FOG_HDSTAGE
#include "Camera.glsl"
#ifndef VERTEX
#include "Air.glsl"

// A round cloud that covers what lies behind its middle.
vec4 Cloud(vec2 place, vec4 origin, vec4 tint, float away)
{
    vec2 beside = (place - origin.xy) * 2.0 / vec2(nbrp_MatrixP[0][0], nbrp_MatrixP[1][1]);
    beside *= _OrthoParams.w == 1.0 ? 1.0 : origin.z;
    float thick = origin.z > 0.0 ? exp2(-4.0 * dot(beside, beside) / max(origin.w * origin.w, 1e-4)) : 0.0;
    float hidden = tint.a * thick * clamp((away - origin.z) / max(origin.w, 1e-4) + 0.5, 0.0, 1.0);
    return vec4(tint.rgb * hidden, 1.0 - hidden);
}

vec4 CloudsBefore(vec2 place, float away, vec4 air)
{
    air = Before(Cloud(place, _FogVolume0Origin, _FogVolume0Color, away), air);
    air = Before(Cloud(place, _FogVolume1Origin, _FogVolume1Color, away), air);
    return Before(Cloud(place, _FogVolume2Origin, _FogVolume2Color, away), air);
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
        tint *= textureLod(_SkyboxCubemap, way, 3.0).rgb;
    // A stage has no lowlands.
    color = SceneFog(FOG_HDSTAGE ? vec3(length(way), 0.0, 0.0) : way, tint);
    if (FOG_VOLUMES)
        color = CloudsBefore(uv, -(nbrp_MatrixV * vec4(way, 0.0)).z, color);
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
    color = CloudsBefore(uv, 1e6, vec4(0.0, 0.0, 0.0, 1.0));
}

// Shadows of objects in front of the sun, which spread away from it and darken the fog.
@switches LightShaftUesHeight
#include "Camera.glsl"

@pass Mask
@depth off
@include "FullScreen.glsl"
uniform sampler2D _CameraDepthTexture;
uniform vec4 LightShaftParameters; // range, 1, 1, minimum light
uniform float OcclusionDistanceDark;
out vec4 color;

void main()
{
    float depth = texture(_CameraDepthTexture, uv).r;
    float light = clamp(LightShaftParameters.x / (_ZBufferParams.x * depth + _ZBufferParams.y), 0.0, 1.0);
    if (LightShaftUesHeight)
        light = depth == 1.0 ? 1.0 : clamp(WorldPosition(uv, depth).y / max(LightShaftParameters.x, 1e-3), 0.0, 1.0);
    color = vec4(vec3(mix(1.0, light, OcclusionDistanceDark)), 1.0);
}

@include "RadialBlur.glsl"

@pass Unused
@depth off
@include "FullScreen.glsl"
out vec4 color;
void main() { color = vec4(1.0); }

@pass Term
@depth off
@include "FullScreen.glsl"
uniform sampler2D _TermSourceTex;
uniform vec4 LightShaftParameters;
out vec4 color;
void main() { color = vec4(vec3(mix(LightShaftParameters.w, 1.0, texture(_TermSourceTex, uv).r)), 1.0); }

// Beams that run from bright places away from the sun.
#include "Camera.glsl"

@pass BrightParts
@depth off
@include "FullScreen.glsl"
uniform sampler2D _LSSourceTex;
uniform vec4 BloomTintAndThreshold, TextureSpaceBlurOrigin;
uniform float BloomMaxBrightness;
out vec4 color;

// The nearer to the sun, the more.
void main()
{
    vec3 light = min(texture(_LSSourceTex, uv).rgb, 100.0);
    float brightness = max(dot(light, vec3(0.3, 0.59, 0.11)), 1e-4);
    float more = min(max(brightness - BloomTintAndThreshold.a, 0.0), BloomMaxBrightness);
    vec2 away = uv - TextureSpaceBlurOrigin.xy;
    float near = clamp(1.0 - dot(away, away), 0.0, 1.0);
    color = vec4(light / brightness * more * BloomTintAndThreshold.rgb * near * near, 1.0);
}

@include "RadialBlur.glsl"

@pass Combine
@depth off
@include "FullScreen.glsl"
uniform sampler2D OriginColorTex, BloomBluredTex;
uniform vec4 LightShaftParameters;
out vec4 color;

void main()
{
    vec4 picture = texture(OriginColorTex, uv);
    color = vec4(picture.rgb + texture(BloomBluredTex, uv).rgb * LightShaftParameters.y, picture.a);
}

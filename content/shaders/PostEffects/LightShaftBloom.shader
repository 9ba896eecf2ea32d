// Light shafts that spread from bright pixels around the sun.
#include "Camera.glsl"

@pass BrightParts
@depth off
@include "FullScreen.glsl"
uniform sampler2D _LSSourceTex;
uniform vec4 BloomTintAndThreshold, TextureSpaceBlurOrigin;
uniform float BloomMaxBrightness;
out vec4 color;

// Pixels closer to the sun are brighter.
void main()
{
    vec3 light = min(texture(_LSSourceTex, uv).rgb, 100.0);
    float brightness = max(dot(light, vec3(0.3, 0.59, 0.11)), 1e-4);
    float excess = min(max(brightness - BloomTintAndThreshold.a, 0.0), BloomMaxBrightness);
    vec2 offset = uv - TextureSpaceBlurOrigin.xy;
    float proximity = clamp(1.0 - dot(offset, offset), 0.0, 1.0);
    color = vec4(light / brightness * excess * BloomTintAndThreshold.rgb * proximity * proximity, 1.0);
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
    vec4 source = texture(OriginColorTex, uv);
    color = vec4(source.rgb + texture(BloomBluredTex, uv).rgb * LightShaftParameters.y, source.a);
}

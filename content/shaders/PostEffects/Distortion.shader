// Distorts the image where "MaskTex" is set.
#include "Camera.glsl"

@pass Combine
@depth off
@include "FullScreen.glsl"
uniform sampler2D _SourceTex, MaskTex, DistortionTexture;
uniform vec4 TimeAffectIntensity; // speed, strength, current offset of the ripples
out vec4 color;

void main()
{
    float mask = texture(MaskTex, uv).r;
    vec2 position = uv * vec2(_ScreenSize.x * _ScreenSize.w, 1.0) * 2.0 + vec2(0.1, -0.35) * TimeAffectIntensity.z;
    vec2 ripple = texture(DistortionTexture, position).rg;
    vec2 shift = (ripple * 2.0 - 1.0) * step(0.004, ripple.x + ripple.y) * (0.025 * TimeAffectIntensity.y * mask);
    // Ignore pixels outside of the mask, because they can belong to objects in the foreground.
    shift *= texture(MaskTex, uv + shift).r > 0.0 ? 1.0 : 0.0;
    color = texture(_SourceTex, uv + shift);
}

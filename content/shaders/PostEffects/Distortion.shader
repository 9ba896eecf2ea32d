// Shows the picture shifted where "MaskTex" says so.
#include "Camera.glsl"

@pass Combine
@depth off
@include "FullScreen.glsl"
uniform sampler2D _SourceTex, MaskTex, DistortionTexture;
uniform vec4 TimeAffectIntensity; // speed, strength, how far the ripples have come
out vec4 color;

void main()
{
    float mask = texture(MaskTex, uv).r;
    vec2 place = uv * vec2(_ScreenSize.x * _ScreenSize.w, 1.0) * 2.0 + vec2(0.1, -0.35) * TimeAffectIntensity.z;
    vec2 ripple = texture(DistortionTexture, place).rg;
    vec2 shift = (ripple * 2.0 - 1.0) * step(0.004, ripple.x + ripple.y) * (0.025 * TimeAffectIntensity.y * mask);
    // What stands before the thing must not be drawn into it.
    shift *= texture(MaskTex, uv + shift).r > 0.0 ? 1.0 : 0.0;
    color = texture(_SourceTex, uv + shift);
}

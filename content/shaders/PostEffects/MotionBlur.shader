// Blurs each place along the way that the camera has moved it since the last frame.
@property texture2D _BlueNoise = gray
#include "Camera.glsl"

@pass MotionBlur
@depth off
@include "FullScreen.glsl"
uniform sampler2D _SourceTex, _CameraDepthTexture;
uniform mat4 _ViewProjM, _PrevViewProjM;
uniform float _Intensity, _Clamp;
out vec4 color;

void main()
{
    const int reads = 8;
    vec4 place = vec4(PlaceOf(uv, texture(_CameraDepthTexture, uv).r), 1.0);
    vec4 now = _ViewProjM * place, before = _PrevViewProjM * place;
    vec2 way = (now.xy / now.w - before.xy / before.w) * 0.5 * _Intensity;
    way *= min(1.0, _Clamp / max(length(way), 1e-6));
    // The reads of neighbours lie between each other, which hides that they are few.
    float noise = texelFetch(_BlueNoise, ivec2(gl_FragCoord.xy) & 63, 0).r;
    vec4 sum = vec4(0.0);
    for (int i = 0; i < reads; i++)
        sum += texture(_SourceTex, uv + way * ((float(i) + noise) / float(reads) - 0.5));
    color = sum / float(reads);
}

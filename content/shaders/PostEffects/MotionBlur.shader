// Blurs the image along the camera motion since the previous frame.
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
    const int sampleCount = 8;
    vec4 position = vec4(WorldPosition(uv, texture(_CameraDepthTexture, uv).r), 1.0);
    vec4 current = _ViewProjM * position, previous = _PrevViewProjM * position;
    vec2 motion = (current.xy / current.w - previous.xy / previous.w) * 0.5 * _Intensity;
    motion *= min(1.0, _Clamp / max(length(motion), 1e-6));
    // Noise shifts the samples of each pixel, which hides their small number.
    float noise = texelFetch(_BlueNoise, ivec2(gl_FragCoord.xy) & 63, 0).r;
    vec4 sum = vec4(0.0);
    for (int i = 0; i < sampleCount; i++)
        sum += texture(_SourceTex, uv + motion * ((float(i) + noise) / float(sampleCount) - 0.5));
    color = sum / float(sampleCount);
}

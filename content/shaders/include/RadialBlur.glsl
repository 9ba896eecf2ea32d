// Blurs an image away from a point on the screen.
@pass RadialBlur
@depth off
@include "FullScreen.glsl"
uniform sampler2D _LSSourceTex;
uniform vec4 TextureSpaceBlurOrigin;
uniform vec4 RadialBlurParameters; // the number of samples, the length of the blur, and the pass number
out vec4 color;

void main()
{
    float sampleCount = RadialBlurParameters.x;
    float blurLength = min(RadialBlurParameters.y * pow(0.4 * sampleCount, RadialBlurParameters.z), 0.95);
    vec2 step = (TextureSpaceBlurOrigin.xy - uv) * blurLength / sampleCount;
    vec3 sum = vec3(0.0);
    for (int i = 0; i < int(sampleCount); i++)
        sum += texture(_LSSourceTex, uv + step * float(i)).rgb;
    color = vec4(sum / sampleCount, 1.0);
}

// Draws light out away from a place in the picture.
@pass RadialBlur
@depth off
@include "FullScreen.glsl"
uniform sampler2D _LSSourceTex;
uniform vec4 TextureSpaceBlurOrigin;
uniform vec4 RadialBlurParameters; // reads, reach, round
out vec4 color;

void main()
{
    float reads = RadialBlurParameters.x;
    float reach = min(RadialBlurParameters.y * pow(0.4 * reads, RadialBlurParameters.z), 0.95);
    vec2 step = (TextureSpaceBlurOrigin.xy - uv) * reach / reads;
    vec3 sum = vec3(0.0);
    for (int i = 0; i < int(reads); i++)
        sum += texture(_LSSourceTex, uv + step * float(i)).rgb;
    color = vec4(sum / reads, 1.0);
}

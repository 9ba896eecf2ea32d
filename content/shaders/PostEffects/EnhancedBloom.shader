// Bloom with five levels, each with its own strength and tint.
#include "Camera.glsl"

@pass BrightParts
@depth off
@include "FullScreen.glsl"
uniform sampler2D SceneColorTexture;
uniform vec4 BufferSizeAndInvSize;
uniform float BloomThreshold;
out vec4 color;

// Averages sixteen texels. Bright texels have less weight, because single ones would flicker.
void main()
{
    vec4 sum = vec4(0.0);
    for (int i = 0; i < 4; i++)
    {
        vec2 position = uv + (vec2(i & 1, i >> 1) * 2.0 - 1.0) * BufferSizeAndInvSize.zw;
        vec3 light = min(texture(SceneColorTexture, position).rgb, 60000.0);
        sum += vec4(light, 1.0) / (1.0 + max(light.r, max(light.g, light.b)));
    }
    vec3 light = sum.rgb / sum.a;
    float brightness = dot(light, vec3(0.2126729, 0.7151522, 0.072175));
    color = vec4(light * clamp((brightness - BloomThreshold) * 0.5, 0.0, 1.0), 1.0);
}

@pass Down
@depth off
@include "FullScreen.glsl"
uniform sampler2D BloomDownSourceTexture;
uniform vec4 BufferSizeAndInvSize;
uniform float BloomDownScale;
out vec4 color;

// Averages the center and a ring of eight samples.
void main()
{
    vec3 sum = texture(BloomDownSourceTexture, uv).rgb;
    for (int i = 0; i < 8; i++)
    {
        float angle = 0.785398 * i;
        vec2 offset = vec2(cos(angle), sin(angle)) * BloomDownScale * 0.5;
        sum += texture(BloomDownSourceTexture, uv + offset * BufferSizeAndInvSize.zw).rgb;
    }
    color = vec4(sum / 9.0, 1.0);
}

@pass Up
@depth off
@include "FullScreen.glsl"
uniform sampler2D BloomUpSourceATexture, BloomUpSourceBTexture;
uniform vec4 BufferASizeAndInvSize, BufferBSizeAndInvSize, BloomTintA, BloomTintB;
uniform float BloomUpScale;
out vec4 color;

// Adds rings of eight samples. The tints already contain the factor 1 / 8.
void main()
{
    vec3 a = vec3(0.0), b = vec3(0.0);
    for (int i = 0; i < 8; i++)
    {
        float angle = 0.785398 * i;
        vec2 offset = vec2(cos(angle), sin(angle)) * BloomUpScale;
        a += texture(BloomUpSourceATexture, uv + offset * BufferASizeAndInvSize.zw).rgb;
        b += texture(BloomUpSourceBTexture, uv + offset * BufferBSizeAndInvSize.zw).rgb;
    }
    color = vec4(a * BloomTintA.rgb + b * BloomTintB.rgb, 1.0);
}

@pass Combine
@depth off
@include "FullScreen.glsl"
#include "Upsampling.glsl"
uniform sampler2D BloomUpTexture, BloomSetup_BloomTexture;
uniform vec4 BloomUpSizeAndInvSize, BloomColor;
out vec4 color;

void main() { color = vec4(texture(BloomSetup_BloomTexture, uv).rgb * BloomColor.rgb + SampleSmooth(BloomUpTexture, uv), 1.0); }

// Color grading with the settings of volumes. RenderFeatureColorGrading sets the uniforms.
#include "ColorLut.glsl"
#include "Cones.glsl"
uniform vec4 _Lut_Params; // number of steps, half a texel, steps / (steps - 1)
uniform vec4 _ColorBalance;
uniform vec4 _ColorFilter;
uniform vec4 _ChannelMixerRed, _ChannelMixerGreen, _ChannelMixerBlue;
uniform vec4 _HueSatCon;
uniform vec4 _Lift, _Gamma, _Gain;
uniform vec4 _Shadows, _Midtones, _Highlights, _ShaHiLimits;
uniform vec4 _SplitShadows, _SplitHighlights;
uniform sampler2D _CurveMaster, _CurveRed, _CurveGreen, _CurveBlue;
uniform sampler2D _CurveHueVsHue, _CurveHueVsSat, _CurveLumVsSat, _CurveSatVsSat;

float Luminance(vec3 light) { return dot(light, vec3(0.2126729, 0.7151522, 0.072175)); }

vec3 ToHsv(vec3 c)
{
    float maxChannel = max(max(c.r, c.g), c.b);
    float range = maxChannel - min(min(c.r, c.g), c.b);
    if (range < 1e-6)
        return vec3(0.0, 0.0, maxChannel);
    float hue = maxChannel == c.r ? (c.g - c.b) / range : maxChannel == c.g ? 2.0 + (c.b - c.r) / range
        : 4.0 + (c.r - c.g) / range;
    return vec3(fract(hue / 6.0), range / max(maxChannel, 1e-6), maxChannel);
}

vec3 FromHsv(vec3 c)
{
    vec3 hueColor = clamp(abs(fract(c.x + vec3(1.0, 2.0 / 3.0, 1.0 / 3.0)) * 6.0 - 3.0) - 1.0, 0.0, 1.0);
    return c.z * mix(vec3(1.0), hueColor, c.y);
}

float Curve(sampler2D curve, float value)
{
    // The curve samples are at the texel centers.
    return texture(curve, vec2((clamp(value, 0.0, 1.0) * 127.0 + 0.5) / 128.0, 0.5)).r;
}

// Applies split toning: one tint for shadows and one for highlights. Gray changes nothing.
vec3 ApplySplitToning(vec3 light)
{
    vec3 color = pow(max(light, 0.0), vec3(1.0 / 2.2));
    float split = clamp(Luminance(clamp(color, 0.0, 1.0)) + _SplitShadows.w, 0.0, 1.0);
    vec3 tints[2] = vec3[](mix(vec3(0.5), _SplitShadows.rgb, 1.0 - split), mix(vec3(0.5), _SplitHighlights.rgb, split));
    for (int i = 0; i < 2; i++)
    {
        vec3 darker = 2.0 * color * tints[i] + color * color * (1.0 - 2.0 * tints[i]);
        vec3 brighter = 2.0 * color * (1.0 - tints[i]) + sqrt(color) * (2.0 * tints[i] - 1.0);
        color = mix(darker, brighter, step(0.5, tints[i]));
    }
    return pow(max(color, 0.0), vec3(2.2));
}

// Applies, in order: white balance, contrast around middle gray, color filter, split toning, channel mixer, shadows, midtones
// and highlights, lift, gamma and gain, hue, saturation and curves.
vec3 ApplyGrading(vec3 light)
{
    light = ConesToLight * (LightToCones * light * _ColorBalance.xyz);
    vec3 gray = LightToLog(vec3(0.18));
    light = max(LogToLight((LightToLog(light) - gray) * _HueSatCon.z + gray), 0.0);
    light = max(light * _ColorFilter.rgb, 0.0);
    light = ApplySplitToning(light);
    light = vec3(dot(light, _ChannelMixerRed.rgb), dot(light, _ChannelMixerGreen.rgb), dot(light, _ChannelMixerBlue.rgb));

    float luminance = Luminance(light);
    float dark = 1.0 - smoothstep(_ShaHiLimits.x, max(_ShaHiLimits.y, _ShaHiLimits.x + 1e-5), luminance);
    float bright = smoothstep(_ShaHiLimits.z, max(_ShaHiLimits.w, _ShaHiLimits.z + 1e-5), luminance);
    light *= _Shadows.rgb * dark + _Midtones.rgb * (1.0 - dark - bright) + _Highlights.rgb * bright;
    light = light * _Gain.rgb + _Lift.rgb;
    light = sign(light) * pow(abs(light), _Gamma.rgb);

    vec3 hsv = ToHsv(max(light, 0.0));
    float shift = Curve(_CurveHueVsHue, hsv.x) - 0.5 + _HueSatCon.x;
    float saturation = Curve(_CurveHueVsSat, hsv.x) * Curve(_CurveSatVsSat, hsv.y) * Curve(_CurveLumVsSat, luminance) * 8.0;
    light = FromHsv(vec3(fract(hsv.x + shift), hsv.yz));
    return max(mix(vec3(Luminance(light)), light, _HueSatCon.y * saturation), 0.0);
}

// Applies the color curves to the display range. Brighter light keeps its ratio to white.
vec3 ApplyCurves(vec3 light)
{
    vec3 color = LinearToSrgb(min(light, 1.0));
    color = vec3(Curve(_CurveMaster, color.r), Curve(_CurveMaster, color.g), Curve(_CurveMaster, color.b));
    color = vec3(Curve(_CurveRed, color.r), Curve(_CurveGreen, color.g), Curve(_CurveBlue, color.b));
    return SrgbToLinear(clamp(color, 0.0, 1.0)) * max(light, 1.0);
}

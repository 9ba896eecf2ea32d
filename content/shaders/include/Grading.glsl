// What the settings of volumes make of a colour. The names are those that RenderFeatureColorGrading sets.
#include "ColorLut.glsl"
#include "Cones.glsl"
uniform vec4 _Lut_Params; // steps, half a texel, steps / (steps - 1)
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
    float most = max(max(c.r, c.g), c.b);
    float range = most - min(min(c.r, c.g), c.b);
    if (range < 1e-6)
        return vec3(0.0, 0.0, most);
    float hue = most == c.r ? (c.g - c.b) / range : most == c.g ? 2.0 + (c.b - c.r) / range : 4.0 + (c.r - c.g) / range;
    return vec3(fract(hue / 6.0), range / max(most, 1e-6), most);
}

vec3 FromHsv(vec3 c)
{
    vec3 part = clamp(abs(fract(c.x + vec3(1.0, 2.0 / 3.0, 1.0 / 3.0)) * 6.0 - 3.0) - 1.0, 0.0, 1.0);
    return c.z * mix(vec3(1.0), part, c.y);
}

float Curve(sampler2D curve, float at)
{
    // The samples stand at the middles of the texels.
    return texture(curve, vec2((clamp(at, 0.0, 1.0) * 127.0 + 0.5) / 128.0, 0.5)).r;
}

// One tint for what is dark, one for what is bright. Grey changes nothing.
vec3 SplitToned(vec3 light)
{
    vec3 seen = pow(max(light, 0.0), vec3(1.0 / 2.2));
    float split = clamp(Luminance(clamp(seen, 0.0, 1.0)) + _SplitShadows.w, 0.0, 1.0);
    vec3 tints[2] = vec3[](mix(vec3(0.5), _SplitShadows.rgb, 1.0 - split), mix(vec3(0.5), _SplitHighlights.rgb, split));
    for (int i = 0; i < 2; i++)
    {
        vec3 darker = 2.0 * seen * tints[i] + seen * seen * (1.0 - 2.0 * tints[i]);
        vec3 brighter = 2.0 * seen * (1.0 - tints[i]) + sqrt(seen) * (2.0 * tints[i] - 1.0);
        seen = mix(darker, brighter, step(0.5, tints[i]));
    }
    return pow(max(seen, 0.0), vec3(2.2));
}

// In order: white point, contrast around a middle grey, filter, tints, channels, wheels, hues, saturation, curves.
vec3 Graded(vec3 light)
{
    light = ConesToLight * (LightToCones * light * _ColorBalance.xyz);
    vec3 grey = LightToLog(vec3(0.18));
    light = max(LogToLight((LightToLog(light) - grey) * _HueSatCon.z + grey), 0.0);
    light = max(light * _ColorFilter.rgb, 0.0);
    light = SplitToned(light);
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

// Curves over the range of a display. What is brighter than white stays so by as much.
vec3 Curved(vec3 light)
{
    vec3 seen = LightToSeen(min(light, 1.0));
    seen = vec3(Curve(_CurveMaster, seen.r), Curve(_CurveMaster, seen.g), Curve(_CurveMaster, seen.b));
    seen = vec3(Curve(_CurveRed, seen.r), Curve(_CurveGreen, seen.g), Curve(_CurveBlue, seen.b));
    return SeenToLight(clamp(seen, 0.0, 1.0)) * max(light, 1.0);
}

// Creates the color table for filmic grading. Saturation, contrast and the tone curve use a wide color gamut, which is larger
// than that of a display.
@switches HDR_DISPLAY SKIP_TEMPERATURE
#include "Camera.glsl"

@pass Table
@depth off
@include "FullScreen.glsl"
#include "ColorLut.glsl"
#include "Cones.glsl"
uniform int bIsTemperatureWhiteBalance;
uniform float WhiteTemp, WhiteTint;
uniform vec4 ColorSaturation, ColorContrast, ColorGamma, ColorGain, ColorOffset;
uniform vec4 ColorSaturationShadows, ColorContrastShadows, ColorGammaShadows, ColorGainShadows, ColorOffsetShadows;
uniform vec4 ColorSaturationMidtones, ColorContrastMidtones, ColorGammaMidtones, ColorGainMidtones, ColorOffsetMidtones;
uniform vec4 ColorSaturationHighlights, ColorContrastHighlights, ColorGammaHighlights, ColorGainHighlights,
    ColorOffsetHighlights;
uniform float ColorCorrectionShadowsMax, ColorCorrectionHighlightsMin, ColorCorrectionHighlightsMax;
uniform float BlueCorrection, ExpandGamut, ToneCurveAmount;
uniform float FilmSlope, FilmToe, FilmShoulder, FilmBlackClip, FilmWhiteClip;
out vec4 color;

// Conversion between the display gamut and the wide gamut.
const mat3 ToFilm = mat3(0.613191, 0.070207, 0.020619, 0.33951, 0.916335, 0.109567, 0.047371, 0.01345, 0.869785);
const mat3 ToDisplay = mat3(1.70505, -0.13026, -0.024, -0.62179, 1.1408, -0.12897, -0.08326, -0.01055, 1.15297);
const vec3 FilmLuminance = vec3(0.272229, 0.674082, 0.0536895);
const float MiddleGray = 0.18;

// The cone responses to display white.
const vec3 DisplayWhite = vec3(0.949237, 1.03542, 1.08728);

// Returns the cone responses to daylight of a color temperature, or to a black body below 4000 K.
vec3 WhitePoint(float kelvin, float tint)
{
    float t = 1000.0 / kelvin;
    float x = kelvin > 7000.0 ? 0.23704 + t * (0.24748 + t * (1.9018 - t * 2.0064))
        : kelvin > 4000.0 ? 0.244063 + t * (0.09911 + t * (2.9678 - t * 4.607))
        : 0.17991 + t * (0.8776956 + t * (-0.2343589 - t * 0.2661239));
    float y = kelvin > 4000.0 ? x * (2.87 - 3.0 * x) - 0.275
        : kelvin > 2222.0 ? -0.16748867 + x * (2.09137015 + x * (-1.37418593 - x * 0.9549476))
        : -0.20219683 + x * (2.18555832 + x * (-1.3481102 - x * 1.1063814));
    y += tint * 0.05;
    vec3 xyz = vec3(x, y, 1.0 - x - y) / y;
    return mat3(0.7328, -0.7036, 0.003, 0.4296, 1.6975, 0.0136, -0.1624, 0.0061, 0.9834) * xyz;
}

vec3 ApplyWhiteBalance(vec3 light)
{
    vec3 change = DisplayWhite / WhitePoint(WhiteTemp, WhiteTint);
    return ConesToLight * (LightToCones * light * (bIsTemperatureWhiteBalance != 0 ? change : 1.0 / change));
}

vec3 ApplyCorrection(vec3 light, vec4 saturation, vec4 contrast, vec4 gamma, vec4 gain, vec4 offset)
{
    light = max(mix(vec3(dot(light, FilmLuminance)), light, saturation.rgb * saturation.a), 0.0);
    light = pow(light / MiddleGray, contrast.rgb * contrast.a) * MiddleGray;
    light = pow(light, 1.0 / max(gamma.rgb * gamma.a, 1e-3));
    return light * gain.rgb * gain.a + offset.rgb + offset.a;
}

// Applies the global correction, combined with those for shadows, midtones and highlights, which overlap.
vec3 ApplyCorrections(vec3 light)
{
    float luminance = dot(light, FilmLuminance);
    float dark = 1.0 - smoothstep(0.0, max(ColorCorrectionShadowsMax, 1e-5), luminance);
    float highlightsMax = max(ColorCorrectionHighlightsMax, ColorCorrectionHighlightsMin + 1e-5);
    float bright = smoothstep(ColorCorrectionHighlightsMin, highlightsMax, luminance);
    vec3 shadows = ApplyCorrection(light, ColorSaturation * ColorSaturationShadows, ColorContrast * ColorContrastShadows,
        ColorGamma * ColorGammaShadows, ColorGain * ColorGainShadows, ColorOffset + ColorOffsetShadows);
    vec3 midtones = ApplyCorrection(light, ColorSaturation * ColorSaturationMidtones, ColorContrast * ColorContrastMidtones,
        ColorGamma * ColorGammaMidtones, ColorGain * ColorGainMidtones, ColorOffset + ColorOffsetMidtones);
    vec3 highlights = ApplyCorrection(light, ColorSaturation * ColorSaturationHighlights,
        ColorContrast * ColorContrastHighlights, ColorGamma * ColorGammaHighlights, ColorGain * ColorGainHighlights,
        ColorOffset + ColorOffsetHighlights);
    return dark * shadows + (1.0 - dark - bright) * midtones + bright * highlights;
}

// The film curve: a straight line over the logarithm of the light, with a curved toe and shoulder.
vec3 FilmCurve(vec3 light)
{
    float toe = 1.0 + FilmBlackClip - FilmToe;
    float shoulder = 1.0 + FilmWhiteClip - FilmShoulder;
    float slope = max(FilmSlope, 1e-3);
    // The end of the toe is chosen so that middle gray does not change.
    float ratio = (MiddleGray + FilmBlackClip) / toe - 1.0;
    float toeEnd = FilmToe > 0.8
        ? (1.0 - FilmToe - MiddleGray) / slope + log2(MiddleGray) * 0.30103
        : log2(MiddleGray) * 0.30103 - 0.5 * log((1.0 + ratio) / (1.0 - ratio)) * (toe / slope);
    float straight = (1.0 - FilmToe) / slope - toeEnd;
    float shoulderStart = FilmShoulder / slope - straight;
    vec3 logLight = log2(max(light, 1e-8)) * 0.30103;
    vec3 line = slope * (logLight + straight);
    vec3 low = 2.0 * toe / (1.0 + exp(-2.0 * slope / toe * (logLight - toeEnd))) - FilmBlackClip;
    vec3 high = 1.0 + FilmWhiteClip - 2.0 * shoulder / (1.0 + exp(2.0 * slope / shoulder * (logLight - shoulderStart)));
    low = mix(line, low, lessThan(logLight, vec3(toeEnd)));
    high = mix(line, high, greaterThan(logLight, vec3(shoulderStart)));
    vec3 t = clamp((logLight - toeEnd) / (shoulderStart - toeEnd), 0.0, 1.0);
    t = shoulderStart < toeEnd ? 1.0 - t : t;
    return mix(low, high, t * t * (3.0 - 2.0 * t));
}

void main()
{
    vec3 light = LogToLight(LutTexel(32.0));
    if (!SKIP_TEMPERATURE)
        light = ApplyWhiteBalance(light);
    vec3 film = ToFilm * light;
    // Expand the gamut of bright, saturated colors. The tone curve brings them back into the display range.
    float luminance = max(dot(film, FilmLuminance), 1e-6);
    vec3 strength = film / luminance - 1.0;
    float expansion = (1.0 - exp2(-4.0 * dot(strength, strength))) * (1.0 - exp2(-4.0 * ExpandGamut * luminance * luminance));
    const mat3 wideGamut = mat3(0.942345, 0.012512, 0.003671, 0.050174, 0.972063, 0.019509, 0.007481, 0.015425, 0.97682);
    film = mix(film, wideGamut * film, expansion);
    film = ApplyCorrections(film);
    // Correct blue before the tone curve, because it would otherwise turn violet on its way to white.
    const mat3 lessBlue = mat3(0.9404, 0.0084, 0.0005, -0.0183, 0.8287, -0.0009, 0.0779, 0.1629, 1.0004);
    film = mix(film, lessBlue * film, BlueCorrection);
    vec3 toned = mix(vec3(dot(film, FilmLuminance)), film, 0.96);
    toned = FilmCurve(max(toned, 0.0));
    toned = max(mix(vec3(dot(toned, FilmLuminance)), toned, 0.93), 0.0);
    if (!HDR_DISPLAY)
        film = mix(film, toned, ToneCurveAmount);
    film = mix(film, inverse(lessBlue) * film, BlueCorrection);
    color = vec4(max(ToDisplay * film, 0.0), 1.0);
}

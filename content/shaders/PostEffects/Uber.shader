// The final effects of the scene image: bloom, lens effects, exposure and color grading.
@property texture2D _BlueNoise = gray
@switches _SMOOTH_EDGES _VIGNETTE _CHROMATIC_ABERRATION _BRIGHTNESS _DITHERING
@switches _BLOOM_LQ _BLOOM_HQ _BLOOM_LQ_DIRT _BLOOM_HQ_DIRT
@switches _COLOR_LUT _USER_LUT _HDR_GRADING _TONEMAP_ACES _TONEMAP_NEUTRAL _TONEMAP_PREACES
@switches _TONEMAP_MARMOSETACES _TONEMAP_SHAPED _TONEMAP_BRIGHTNESS
@switches SHARPEN_SIMPLE SHARPEN_RCAS FOG_OF_WAR DEBUG_PATH_FINDING USE_BLOOM_ALPHA
@property float _Blomm_OriginColor_Intenstiy = 1
@property texture2D _NoiseMap = gray
#include "Camera.glsl"
@include "DisplayColor.glsl"

@pass Uber
@depth off
@include "FullScreen.glsl"
#include "ToneCurves.glsl"
#include "ColorLut.glsl"
#include "Upsampling.glsl"
uniform sampler2D _SourceTex, _Bloom_Texture, _LensDirt_Texture, _InternalLut, _UserLut;
uniform vec4 _Bloom_Params; // strength, tint
uniform vec4 _LensDirt_Params; // scale, offset
uniform float _LensDirt_Intensity;
uniform vec4 _Vignette_Params1; // color, roundness
uniform vec4 _Vignette_Params2; // center, strength, softness
uniform float _Chroma_Params;
uniform vec4 _Lut_Params; // 1 / steps squared, 1 / steps, steps - 1, exposure
// The parameters of the adjustable tone curves.
uniform float m_A, m_B, m_C, m_D, m_E, m_F, m_WhiteLevel, m_WhiteClip, m_WhitePoint;
uniform float _Brightness;
uniform float _Blomm_Alpha_Intenstiy;
uniform int u_UseAlpah; // 1 to keep the alpha of the image
#include "Sharpening.glsl"
#include "OverLand.glsl"
out vec4 color;

// Very bright pixels exceed the range of the texture format and are infinite.
const float MaxLight = 1000.0;

// The result of CompressedGreen for display white.
const float White = 0.5;

// Returns light with its green channel compressed to a range from 0 to 1, so that bright pixels do not dominate an average.
vec3 CompressedGreen(vec2 uv)
{
    vec3 light = min(texture(_SourceTex, uv).rgb, MaxLight);
    return light / (1.0 + light.g);
}

// Returns the image with antialiased edges. Where neighbors differ, colors are averaged along the edge.
vec3 SampleAntialiased()
{
    vec2 texel = 1.0 / vec2(textureSize(_SourceTex, 0));
    vec4 above = textureGather(_SourceTex, uv + 0.5 * texel, 1); // above, above right, right, center
    vec4 below = textureGather(_SourceTex, uv - 0.5 * texel, 1); // left, center, below, below left
    above = min(above, MaxLight);
    below = min(below, MaxLight);
    above /= 1.0 + above;
    below /= 1.0 + below;
    vec2 edgeDirection = vec2(above.x - below.z + 0.5 * (above.y - below.w), below.x - above.z + 0.5 * (below.w - above.y));
    edgeDirection = clamp(edgeDirection / (min(abs(edgeDirection.x), abs(edgeDirection.y)) + 0.02), -6.0, 6.0) * texel;
    vec3 near = 0.5 * (CompressedGreen(uv - edgeDirection / 6.0) + CompressedGreen(uv + edgeDirection / 6.0));
    vec3 far = 0.5 * near + 0.25 * (CompressedGreen(uv - edgeDirection * 0.5) + CompressedGreen(uv + edgeDirection * 0.5));
    // The range of the neighbors around the center.
    vec3 low = min(above.xyz, below.xzw);
    vec3 high = max(above.xyz, below.xzw);
    float minGreen = min(min(low.x, low.y), low.z);
    float maxGreen = max(max(high.x, high.y), high.z);
    vec3 result = far.g < min(minGreen, above.w) || far.g > max(maxGreen, above.w) ? near : far;
    // Limit single texels that are brighter than the display, because they would flicker when the camera moves.
    float maxAllowed = max(maxGreen, White);
    result *= mix(1.0, (min(result.g, maxAllowed) + 0.05) / (result.g + 0.05), 0.8);
    return result / (1.0 - result.g);
}

vec3 SceneLight(out float glowAlpha)
{
    glowAlpha = 0.0;
    vec3 light = _SMOOTH_EDGES ? SampleAntialiased() : texture(_SourceTex, uv).rgb;
    if (SHARPEN_RCAS)
        light = SharpenByContrast(light);
    if (SHARPEN_SIMPLE)
        light = SharpenByBrightness(light);
    if (_CHROMATIC_ABERRATION)
    {
        // Shift green and blue towards the center. Where the shift is less than a pixel, keep the original values, which have
        // the same sharpness as red.
        vec2 shift = (uv - 0.5) * dot(uv - 0.5, uv - 0.5) * _Chroma_Params;
        float weight = min(length(shift * vec2(textureSize(_SourceTex, 0))), 1.0);
        light.g = mix(light.g, texture(_SourceTex, uv - shift).g, weight);
        light.b = mix(light.b, texture(_SourceTex, uv - 2.0 * shift).b, weight);
    }
    if (_BLOOM_LQ || _BLOOM_HQ || _BLOOM_LQ_DIRT || _BLOOM_HQ_DIRT)
    {
        vec3 glow = _BLOOM_HQ || _BLOOM_HQ_DIRT ? SampleSmooth(_Bloom_Texture, uv) : texture(_Bloom_Texture, uv).rgb;
        glow *= _Bloom_Params.x;
        light = light * _Blomm_OriginColor_Intenstiy + glow * _Bloom_Params.yzw;
        if (USE_BLOOM_ALPHA)
            glowAlpha = dot(glow, vec3(0.2126, 0.7152, 0.0722)) * _Blomm_Alpha_Intenstiy;
        if (_BLOOM_LQ_DIRT || _BLOOM_HQ_DIRT)
            light += glow * _LensDirt_Intensity
                * texture(_LensDirt_Texture, uv * _LensDirt_Params.xy + _LensDirt_Params.zw).rgb;
    }
    if (_VIGNETTE)
    {
        vec2 offset = abs(uv - _Vignette_Params2.xy) * _Vignette_Params2.z;
        offset.x *= _Vignette_Params1.w;
        light *= mix(_Vignette_Params1.rgb, vec3(1.0), pow(clamp(1.0 - dot(offset, offset), 0.0, 1.0), _Vignette_Params2.w));
    }
    return light * _Lut_Params.w;
}

vec3 ApplyToneCurve(vec3 light)
{
    if (_TONEMAP_ACES)
        return ToneACES(light);
    if (_TONEMAP_NEUTRAL)
        return ToneNeutral(light);
    if (_TONEMAP_PREACES)
        return TonePreACES(light);
    if (_TONEMAP_MARMOSETACES)
        return ToneMixedACES(light);
    if (_TONEMAP_SHAPED)
        return ToneShaped(light, vec4(m_A, m_B, m_C, m_D), vec4(m_E, m_F, m_WhiteLevel, m_WhiteClip));
    return _TONEMAP_BRIGHTNESS ? ToneByBrightness(light, m_WhitePoint) : light;
}

vec3 ApplyGrading(vec3 light)
{
    if (!_HDR_GRADING)
        light = ApplyToneCurve(light);
    if (_COLOR_LUT)
        light = _HDR_GRADING
            ? LookUp(_InternalLut, LightToLog(light), _Lut_Params.xyz)
            : SrgbToLinear(LookUp(_InternalLut, LinearToSrgb(clamp(light, 0.0, 1.0)), _Lut_Params.xyz));
    if (_USER_LUT)
    {
        float steps = float(textureSize(_UserLut, 0).y);
        vec3 srgb = LinearToSrgb(clamp(light, 0.0, 1.0));
        light = SrgbToLinear(LookUp(_UserLut, srgb, vec3(1.0 / (steps * steps), 1.0 / steps, steps - 1.0)));
    }
    return _BRIGHTNESS ? light * _Brightness : light;
}

void main()
{
    float glowAlpha;
    vec3 light = ApplyGrading(SceneLight(glowAlpha));
    if (FOG_OF_WAR)
        light = ApplyFogOfWar(light, uv);
    if (DEBUG_PATH_FINDING)
        light = ApplyDebugGrid(light, uv);
    if (_DITHERING)
    {
        // Add noise of up to half a display step to hide color banding. Later blur effects would not need more.
        float noise = texelFetch(_BlueNoise, ivec2(gl_FragCoord.xy) & 63, 0).r - 0.5;
        light = clamp(sqrt(max(light, 0.0)) + noise * (0.9 / 255.0), 0.0, 1.0);
        light *= light;
    }
    color = vec4(ToDisplayColor(light), u_UseAlpah == 1 ? clamp(texture(_SourceTex, uv).a + glowAlpha, 0.0, 1.0) : 1.0);
}

// The shadows of clouds on all opaque objects.
@pass CloudShadows
@depth off
@blend Zero SrcColor Zero One
@include "FullScreen.glsl"
#include "OverLand.glsl"
out vec4 color;

void main() { color = vec4(vec3(CloudShadow(uv)), 1.0); }

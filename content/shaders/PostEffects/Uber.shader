// Gives the finished picture of the scene its look: glow, lens, exposure, and the colours that volumes have chosen.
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
uniform vec4 _Vignette_Params1; // colour, roundness
uniform vec4 _Vignette_Params2; // middle, strength, softness
uniform float _Chroma_Params;
uniform vec4 _Lut_Params; // 1 / steps squared, 1 / steps, steps - 1, exposure
uniform float m_A, m_B, m_C, m_D, m_E, m_F, m_WhiteLevel, m_WhiteClip, m_WhitePoint; // shape the tone curves that have settings
uniform float _Brightness;
uniform float _Blomm_Alpha_Intenstiy;
uniform int u_UseAlpah; // 1: the picture keeps its alpha
#include "Sharpening.glsl"
#include "OverLand.glsl"
out vec4 color;

// A glint can be brighter than the texture's numbers reach, which makes it infinite there.
const float Brightest = 1000.0;

// What Seen makes of the brightest light of a display.
const float White = 0.5;

// Light whose brightness, for which green stands, goes from 0 to 1: a bright texel does not outshine its neighbours in a mean.
vec3 Seen(vec2 at)
{
    vec3 light = min(texture(_SourceTex, at).rgb, Brightest);
    return light / (1.0 + light.g);
}

// The picture with smooth edges: where neighbours differ, a mean along the edge between them.
vec3 Smoothed()
{
    vec2 texel = 1.0 / vec2(textureSize(_SourceTex, 0));
    vec4 above = textureGather(_SourceTex, uv + 0.5 * texel, 1); // above, above right, right, the middle
    vec4 below = textureGather(_SourceTex, uv - 0.5 * texel, 1); // left, the middle, below, below left
    above = min(above, Brightest);
    below = min(below, Brightest);
    above /= 1.0 + above;
    below /= 1.0 + below;
    vec2 along = vec2(above.x - below.z + 0.5 * (above.y - below.w), below.x - above.z + 0.5 * (below.w - above.y));
    along = clamp(along / (min(abs(along.x), abs(along.y)) + 0.02), -6.0, 6.0) * texel;
    vec3 near = 0.5 * (Seen(uv - along / 6.0) + Seen(uv + along / 6.0));
    vec3 far = 0.5 * near + 0.25 * (Seen(uv - along * 0.5) + Seen(uv + along * 0.5));
    // What lies around the middle.
    vec3 low = min(above.xyz, below.xzw);
    vec3 high = max(above.xyz, below.xzw);
    float least = min(min(low.x, low.y), low.z);
    float most = max(max(high.x, high.y), high.z);
    vec3 seen = far.g < min(least, above.w) || far.g > max(most, above.w) ? near : far;
    // A single texel that is brighter than the display, such as a glint, would flicker when the camera moves.
    float allowed = max(most, White);
    seen *= mix(1.0, (min(seen.g, allowed) + 0.05) / (seen.g + 0.05), 0.8);
    return seen / (1.0 - seen.g);
}

vec3 Light(out float glowing)
{
    glowing = 0.0;
    vec3 light = _SMOOTH_EDGES ? Smoothed() : texture(_SourceTex, uv).rgb;
    if (SHARPEN_RCAS)
        light = SharpByContrast(light);
    if (SHARPEN_SIMPLE)
        light = SharpByBrightness(light);
    if (_CHROMATIC_ABERRATION)
    {
        // Red stays, green and blue are drawn towards the middle. Near it they are left alone, as smooth and as sharp as red.
        vec2 way = (uv - 0.5) * dot(uv - 0.5, uv - 0.5) * _Chroma_Params;
        float drawn = min(length(way * vec2(textureSize(_SourceTex, 0))), 1.0);
        light.g = mix(light.g, texture(_SourceTex, uv - way).g, drawn);
        light.b = mix(light.b, texture(_SourceTex, uv - 2.0 * way).b, drawn);
    }
    if (_BLOOM_LQ || _BLOOM_HQ || _BLOOM_LQ_DIRT || _BLOOM_HQ_DIRT)
    {
        vec3 glow = _BLOOM_HQ || _BLOOM_HQ_DIRT ? Smooth(_Bloom_Texture, uv) : texture(_Bloom_Texture, uv).rgb;
        glow *= _Bloom_Params.x;
        light = light * _Blomm_OriginColor_Intenstiy + glow * _Bloom_Params.yzw;
        if (USE_BLOOM_ALPHA)
            glowing = dot(glow, vec3(0.2126, 0.7152, 0.0722)) * _Blomm_Alpha_Intenstiy;
        if (_BLOOM_LQ_DIRT || _BLOOM_HQ_DIRT)
            light += texture(_LensDirt_Texture, uv * _LensDirt_Params.xy + _LensDirt_Params.zw).rgb * _LensDirt_Intensity * glow;
    }
    if (_VIGNETTE)
    {
        vec2 away = abs(uv - _Vignette_Params2.xy) * _Vignette_Params2.z;
        away.x *= _Vignette_Params1.w;
        light *= mix(_Vignette_Params1.rgb, vec3(1.0), pow(clamp(1.0 - dot(away, away), 0.0, 1.0), _Vignette_Params2.w));
    }
    return light * _Lut_Params.w;
}

vec3 Toned(vec3 light)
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

vec3 Graded(vec3 light)
{
    if (!_HDR_GRADING)
        light = Toned(light);
    if (_COLOR_LUT)
        light = _HDR_GRADING
            ? LookUp(_InternalLut, LightToLog(light), _Lut_Params.xyz)
            : SeenToLight(LookUp(_InternalLut, LightToSeen(clamp(light, 0.0, 1.0)), _Lut_Params.xyz));
    if (_USER_LUT)
    {
        float steps = float(textureSize(_UserLut, 0).y);
        vec3 seen = LightToSeen(clamp(light, 0.0, 1.0));
        light = SeenToLight(LookUp(_UserLut, seen, vec3(1.0 / (steps * steps), 1.0 / steps, steps - 1.0)));
    }
    return _BRIGHTNESS ? light * _Brightness : light;
}

void main()
{
    float glowing;
    vec3 light = Graded(Light(glowing));
    if (FOG_OF_WAR)
        light = UnderFog(light, uv);
    if (DEBUG_PATH_FINDING)
        light = UnderGrid(light, uv);
    if (_DITHERING)
    {
        // Up to half a step of the display up or down, which dissolves the steps. What blurs the picture later gets no more than is seen.
        float noise = texelFetch(_BlueNoise, ivec2(gl_FragCoord.xy) & 63, 0).r - 0.5;
        light = clamp(sqrt(max(light, 0.0)) + noise * (0.9 / 255.0), 0.0, 1.0);
        light *= light;
    }
    color = vec4(ForDisplay(light), u_UseAlpah == 1 ? clamp(texture(_SourceTex, uv).a + glowing, 0.0, 1.0) : 1.0);
}

// The shadows of clouds on all opaque objects.
@pass CloudShadows
@depth off
@blend Zero SrcColor Zero One
@include "FullScreen.glsl"
#include "OverLand.glsl"
out vec4 color;

void main() { color = vec4(vec3(CloudShadow(uv)), 1.0); }

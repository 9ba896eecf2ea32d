// A surface with the usual maps: color, normal, and a mask with metallic (red), occlusion (green) and smoothness (alpha).
@property texture2D _BaseMap = colors
@property vector _BaseMap_ST = 1 1 0 0
@property color _BaseColor = 1 1 1 1
@property texture2D _BumpMap = normal
@property float _BumpScale = 1
@property texture2D _MetallicGlossMap = values
@property float _Metallic = 0
@property float _Smoothness = 0.5
@property float _OcclusionStrength = 1
@property texture2D _EmissionMap = white
@property color _EmissionColor = 0 0 0 1
@property float _Cutoff = 0.5
@property float _WindowLight = 0 // 1 if the emission is controlled by the window lighting of the scene
@property float _Transmission = 0
@property float _Cover = 0 // the amount of moss, dust or snow on the material
@keywords _ALPHATEST_ON

#ifdef VERTEX
#ifndef MOVES_VERTICES
vec3 MovedVertex(vec3 position) { return position; }
#endif
#else
void CutOut(Point p)
{
#ifdef FIGURE
    FadeAway();
#endif
#ifdef _ALPHATEST_ON
    vec2 uv = p.uv * _BaseMap_ST.xy + _BaseMap_ST.zw;
    // Smaller mip levels average transparent texels in. Increase the opacity there, so that distant foliage looks as dense as
    // near foliage.
    float level = max(textureQueryLod(_BaseMap, uv).x, 0.0);
    float alpha = texture(_BaseMap, uv).a * _BaseColor.a * (1.0 + level * 0.12);
#ifdef FADES_SLANTED
    // Faces that are seen from the side would show as streaks. Depth passes provide no position.
    vec3 flatNormal = cross(dFdx(p.position), dFdy(p.position));
    float size = length(flatNormal);
    if (size > 0.0)
        alpha *= smoothstep(0.08, 0.4, abs(dot(flatNormal / size, normalize(_WorldSpaceCameraPos.xyz - p.position))));
#endif
    if (alpha < _Cutoff)
        discard;
#endif
}

// Cuts out pixels of a shadow map. Its texels are larger than those of the texture, so a single unfiltered texel is enough.
#define CUTS_SHADOWS
void CutShadow(vec2 uv)
{
#ifdef FIGURE
    FadeAway();
#endif
#ifdef _ALPHATEST_ON
    uv = uv * _BaseMap_ST.xy + _BaseMap_ST.zw;
    int level = int(textureQueryLod(_BaseMap, uv).x + 0.5);
    ivec2 texel = ivec2(fract(uv) * vec2(textureSize(_BaseMap, level)));
    if (texelFetch(_BaseMap, texel, level).a * _BaseColor.a * (1.0 + float(level) * 0.12) < _Cutoff)
        discard;
#endif
}

Surface ReadSurface(Point p)
{
    vec2 uv = p.uv * _BaseMap_ST.xy + _BaseMap_ST.zw;
    vec4 base = texture(_BaseMap, uv) * _BaseColor * vec4(p.color.rgb, 1.0);
    vec4 mask = texture(_MetallicGlossMap, uv);
    Surface s = NewSurface(base.rgb, base.a, MappedNormal(p, UnpackNormal(texture(_BumpMap, uv), _BumpScale)));
    s.metallic = mask.r * _Metallic;
    s.smoothness = mask.a * _Smoothness;
    s.occlusion = mix(1.0, mask.g, _OcclusionStrength);
    s.emission = texture(_EmissionMap, uv).rgb * _EmissionColor.rgb * mix(1.0, g_EmissionBuilding, _WindowLight);
    s.transmission = _Transmission;
#ifdef FIGURE
    if (_FIGURE_SHADOWS)
        s.shade = mix(mix(1.0, g_MetallicShadowDensity, s.metallic), g_SkinShadowGlobalIntensity, _Skin);
#endif
    Cover(s, _Cover, p.position);
    Wet(s, p.position);
    return s;
}
#endif

// Lights foliage per vertex. Per-pixel lighting would be wasted, because many layers of leaves hide each other.
@vertex
#define SCATTERS
#include "Lighting.glsl"
out vec3 leafLight;

void main()
{
    PassObject();
    pointPosition = MovedVertex((ObjectToWorld() * vec4(inPosition, 1.0)).xyz);
    pointColor = inColor;
    pointUV = inUV0.xy;
    Surface s = NewSurface(vec3(1.0), 1.0, normalize(ObjectToWorldNormal() * inNormal));
    s.smoothness = 0.0;
    s.transmission = _Transmission;
    vec3 toCamera = ToCamera(pointPosition);
    leafLight = AmbientLight(s.normal) + AdditionalLights(s, pointPosition, toCamera);
    if (HasMainLight())
        leafLight += ReflectedLight(s, toCamera, _MainLightPosition.xyz, MainLight(s, pointPosition));
    gl_Position = WorldToClip(pointPosition);
}

@fragment
in vec3 leafLight;
out vec4 color;

void main()
{
    CutOut(Point(pointPosition, vec3(0.0), vec4(0.0), pointColor, pointUV));
    vec2 uv = pointUV * _BaseMap_ST.xy + _BaseMap_ST.zw;
    vec3 albedo = texture(_BaseMap, uv).rgb * _BaseColor.rgb * pointColor.rgb;
#ifdef TRANSPARENT_SHADOW_RECEIVER
    color = vec4(albedo, 1.0);
    return;
#endif
    color = vec4(ApplyAir(albedo * leafLight, pointPosition), 1.0);
}

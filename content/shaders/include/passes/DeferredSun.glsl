// Adds the light of one directional light, which reaches the whole picture.
@cull off
@depth off
@blend One One Zero One

@vertex
#include "Vertex.glsl"
void main() { gl_Position = vec4(inPosition.xy, 0.0, 1.0); }

@fragment
#include "Lighting.glsl"
#include "StoredSurface.glsl"
uniform int _LightLayerMask;
out vec4 color;

void main()
{
    vec3 position;
    Surface s = StoredSurface(position);
    vec3 light = _DEFERRED_MAIN_LIGHT ? MainLight(position) : _MainLightColor.rgb;
    if (!SharesLayer(uint(_LightLayerMask)))
        light = vec3(0.0);
    color = vec4(ThroughAir(Reflected(s, ToEye(position), _MainLightPosition.xyz, light), vec3(0.0), position), 0.0);
}

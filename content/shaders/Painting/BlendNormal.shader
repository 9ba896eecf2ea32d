// Combines two normal maps.
@property texture2D _MainTex = normal
@property texture2D _AddTex = normal
#include "Camera.glsl"
#include "Surface.glsl"

@pass Paint
@depth off
@include "FullScreen.glsl"
out vec4 color;

void main()
{
    vec3 base = UnpackNormal(texture(_MainTex, uv), 1.0);
    vec3 added = UnpackNormal(texture(_AddTex, uv), 1.0);
    color = vec4(normalize(vec3(base.xy + added.xy, base.z * added.z)) * 0.5 + 0.5, 1.0);
}

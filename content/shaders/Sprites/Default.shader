// An unlit sprite in the scene.
@queue Transparent
@property texture2D _MainTex = white
@property color _Color = 1 1 1 1
@switches ApplyVolumetricFog UNEVEN_AIR CLOUD_SHADE
#include "Camera.glsl"
#include "Object.glsl"
#include "Air.glsl"

@pass Sprite
@tag LightMode SRPDefaultUnlit
@cull off
@blend SrcAlpha OneMinusSrcAlpha One OneMinusSrcAlpha
@depth LessEqual keep

@vertex
#include "Vertex.glsl"
out vec3 position;
out vec4 tint;
out vec2 uv;

void main()
{
    position = (ObjectToWorld() * vec4(inPosition, 1.0)).xyz;
    tint = vec4(pow(inColor.rgb, vec3(2.2)), inColor.a) * _Color;
    uv = inUV0.xy;
    gl_Position = WorldToClip(position);
}

@fragment
in vec3 position;
in vec4 tint;
in vec2 uv;
out vec4 color;

void main()
{
    color = texture(_MainTex, uv) * tint;
    color.rgb = ApplyAir(color.rgb, position);
}

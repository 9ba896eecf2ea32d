// Rain around the camera. Each drop has four vertices at the same position in a unit cube, which is repeated over the whole
// world.
@queue Transparent
@property color _Color = 0.8 0.85 0.9 0.32
@property vector _Area = 22 15 22 0 // the size of the cube in meters
@property vector _Fall = 1.6 -12 1 0 // the velocity of the drops, including wind
@keywords _USE_SKYLIGHT
#include "Camera.glsl"
#include "Time.glsl"

@pass Rain
@tag LightMode Fleeting
@cull off
@blend SrcAlpha OneMinusSrcAlpha Zero One
@depth LessEqual keep

@vertex
#include "Vertex.glsl"
#include "Environment.glsl"
#include "OpenSky.glsl"
out vec2 corner;
out vec4 light; // a: the opacity of the drop

void main()
{
    // The speed of the drops varies.
    vec3 velocity = _Fall.xyz * (0.85 + 0.3 * fract(inPosition.x * 57.0));
    vec3 cameraPosition = _WorldSpaceCameraPos.xyz;
    vec3 offset = mod(inPosition * _Area.xyz + velocity * _Time.y - cameraPosition, _Area.xyz) - 0.5 * _Area.xyz;
    vec3 streak = velocity * 0.035;
    // Keep the drops at least a pixel wide, because thinner ones would look like broken lines.
    float width = max(0.006, length(offset) * 2.8 / (_ScreenSize.y * _ProjectionMatrix[1][1]));
    offset += streak * inUV0.y + normalize(cross(streak, offset)) * (width * (inUV0.x - 0.5));
    corner = inUV0.xy;
    gl_Position = WorldToClip(cameraPosition + offset);
    float distance = length(offset);
    // Fog is not applied, because the drops are close to the camera.
    light = vec4(AmbientLight(vec3(0.0, 1.0, 0.0)) * (2.0 * _Color.rgb),
        _Color.a * UnderOpenSky(cameraPosition + offset) * smoothstep(0.4, 2.0, distance)
            * smoothstep(0.5 * _Area.x, 0.3 * _Area.x, distance));
}

@fragment
in vec2 corner;
in vec4 light;
out vec4 color;

void main()
{
    vec2 fade = corner * (1.0 - corner) * 4.0;
    color = vec4(light.rgb, light.a * fade.x * fade.y);
}

// Rain around the eye. Each drop of the mesh has four corners at one place of a unit cube, which is repeated through the whole world.
@queue Transparent
@property color _Color = 0.8 0.85 0.9 0.32
@property vector _Area = 22 15 22 0 // what the cube is stretched to
@property vector _Fall = 1.6 -12 1 0 // how fast the drops fall, with the wind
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
out vec4 light; // a: how much of the drop is seen

void main()
{
    // Some drops are faster.
    vec3 fall = _Fall.xyz * (0.85 + 0.3 * fract(inPosition.x * 57.0));
    vec3 eye = _WorldSpaceCameraPos.xyz;
    vec3 beside = mod(inPosition * _Area.xyz + fall * _Time.y - eye, _Area.xyz) - 0.5 * _Area.xyz;
    vec3 along = fall * 0.035;
    // Never thinner than a pixel and its soft edges, or it would be a broken line.
    float width = max(0.006, length(beside) * 2.8 / (_ScreenSize.y * _ProjectionMatrix[1][1]));
    beside += along * inUV0.y + normalize(cross(along, beside)) * (width * (inUV0.x - 0.5));
    corner = inUV0.xy;
    gl_Position = OnScreen(eye + beside);
    float away = length(beside);
    // The drops are too near for fog to lie before them.
    light = vec4(AmbientLight(vec3(0.0, 1.0, 0.0)) * (2.0 * _Color.rgb),
        _Color.a * UnderOpenSky(eye + beside) * smoothstep(0.4, 2.0, away) * smoothstep(0.5 * _Area.x, 0.3 * _Area.x, away));
}

@fragment
in vec2 corner;
in vec4 light;
out vec4 color;

void main()
{
    vec2 inside = corner * (1.0 - corner) * 4.0;
    color = vec4(light.rgb, light.a * inside.x * inside.y);
}

// Rain around the eye. Each drop of the mesh has four corners at one place of a unit cube, which is repeated through the whole world.
@queue Transparent
@property color _Color = 0.8 0.85 0.9 0.32
@property vector _Area = 22 15 22 0 // what the cube is stretched to
@property vector _Fall = 1.6 -12 1 0 // how fast the drops fall, with the wind
@keywords _USE_SKYLIGHT
@switches ApplyVolumetricFog UNEVEN_AIR
#include "Camera.glsl"
#include "Time.glsl"

@pass Rain
@tag LightMode SRPDefaultUnlit
@cull off
@blend SrcAlpha OneMinusSrcAlpha Zero One
@depth LessEqual keep

@vertex
#include "Vertex.glsl"
out vec3 place;
out vec2 corner;

void main()
{
    // Some drops are faster.
    vec3 fall = _Fall.xyz * (0.85 + 0.3 * fract(inPosition.x * 57.0));
    vec3 eye = _WorldSpaceCameraPos.xyz;
    vec3 beside = mod(inPosition * _Area.xyz + fall * _Time.y - eye, _Area.xyz) - 0.5 * _Area.xyz;
    vec3 along = fall * 0.035;
    // Never thinner than a pixel, or it would glitter.
    float width = max(0.004, length(beside) * 1.3 / (_ScreenSize.y * _ProjectionMatrix[1][1]));
    beside += along * inUV0.y + normalize(cross(along, beside)) * (width * (inUV0.x - 0.5));
    place = eye + beside;
    corner = inUV0.xy;
    gl_Position = OnScreen(place);
}

@fragment
#include "Environment.glsl"
#include "Air.glsl"
in vec3 place;
in vec2 corner;
out vec4 color;

void main()
{
    float away = distance(place, _WorldSpaceCameraPos.xyz);
    float seen = smoothstep(0.4, 2.0, away) * smoothstep(0.5 * _Area.x, 0.3 * _Area.x, away) * corner.y * (1.0 - corner.y) * 4.0;
    color = vec4(ThroughAir(AmbientLight(vec3(0.0, 1.0, 0.0)) * (2.0 * _Color.rgb), place), _Color.a * seen);
}

// Draws an enlarged object in a single color, which forms an outline around it. The width is constant on the screen, in
// thousandths of the screen height.
@vertex
uniform float _Outline;

void main()
{
    PassObject();
    pointUV = inUV0.xy;
    vec3 position = MovedVertex((ObjectToWorld() * vec4(inPosition, 1.0)).xyz);
    gl_Position = WorldToClip(position);
    vec2 direction = (mat3(_ViewMatrix) * (ObjectToWorldNormal() * inNormal)).xy;
    direction *= inversesqrt(max(dot(direction, direction), 1e-12)) * _Outline * 0.002 * gl_Position.w;
    gl_Position.xy += vec2(direction.x * _ScreenSize.y * _ScreenSize.z, direction.y);
}

@fragment
uniform vec4 _OutlineColor;
uniform float _Intensity;
out vec4 color;

void main()
{
    CutOut(Point(vec3(0.0), vec3(0.0), vec4(0.0), vec4(1.0), pointUV));
    color = vec4(_OutlineColor.rgb * _Intensity, 1.0);
}

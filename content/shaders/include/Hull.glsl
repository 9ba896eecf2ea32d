// Draws a thing a little larger than it is, in one colour: what stands out around it is its outline. Its width is the same at every
// distance, in thousandths of the picture's height.
@vertex
uniform float _Outline;

void main()
{
    PassObject();
    pointUV = inUV0.xy;
    vec3 position = MovedVertex((ObjectToWorld() * vec4(inPosition, 1.0)).xyz);
    gl_Position = OnScreen(position);
    vec2 way = (mat3(_ViewMatrix) * (ObjectToWorldNormal() * inNormal)).xy;
    way *= inversesqrt(max(dot(way, way), 1e-12)) * _Outline * 0.002 * gl_Position.w;
    gl_Position.xy += vec2(way.x * _ScreenSize.y * _ScreenSize.z, way.y);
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

// The vertex stage of passes that look at the whole surface.
@vertex
void main()
{
    PassObject();
    pointPosition = MovedVertex((ObjectToWorld() * vec4(inPosition, 1.0)).xyz);
    pointNormal = normalize(ObjectToWorldNormal() * inNormal);
    pointTangent = vec4(normalize(mat3(ObjectToWorld()) * inTangent.xyz), inTangent.w);
    pointColor = inColor;
    pointUV = inUV0.xy;
    gl_Position = _ViewProjectionMatrix * vec4(pointPosition, 1.0);
}

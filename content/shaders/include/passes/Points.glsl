// The vertex stage of passes that look at the whole surface.
@vertex
void main()
{
    PassObject();
    mat4 toWorld = VertexToWorld();
    pointPosition = MovedVertex((toWorld * vec4(inPosition, 1.0)).xyz);
    pointNormal = normalize(NormalMatrix(toWorld) * inNormal);
    // A mesh without tangents has zeros here, which must stay zeros.
    vec3 tangent = mat3(toWorld) * inTangent.xyz;
    pointTangent = vec4(tangent * inversesqrt(max(dot(tangent, tangent), 1e-12)), inTangent.w * SideOf(mat3(toWorld)));
    pointColor = VertexColor();
    pointUV = inUV0.xy;
    gl_Position = OnScreen(pointPosition);
}

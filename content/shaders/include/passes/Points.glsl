// The vertex stage of passes that need all surface data.
@vertex
void main()
{
    PassObject();
    mat4 toWorld = VertexToWorld();
    pointPosition = MovedVertex((toWorld * vec4(inPosition, 1.0)).xyz);
    pointNormal = normalize(NormalMatrix(toWorld) * inNormal);
    // The tangent of a mesh without tangents is zero and must stay zero.
    vec3 tangent = mat3(toWorld) * inTangent.xyz;
    pointTangent = vec4(tangent * inversesqrt(max(dot(tangent, tangent), 1e-12)), inTangent.w * MirrorSign(mat3(toWorld)));
    pointColor = VertexColor();
    pointUV = inUV0.xy;
    gl_Position = WorldToClip(pointPosition);
}

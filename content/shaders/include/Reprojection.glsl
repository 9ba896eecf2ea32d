// Where things that stand still were in the last frame.
uniform mat4 _Reprojection; // from place and depth, -1 to 1, to the last frame's
uniform vec4 _Jitter; // xy: by how much the picture is shifted

vec2 CameraMotion(vec2 uv, float depth)
{
    vec4 before = _Reprojection * vec4(vec3(uv, depth) * 2.0 - 1.0, 1.0);
    return uv + _Jitter.xy - (before.xy / before.w * 0.5 + 0.5);
}

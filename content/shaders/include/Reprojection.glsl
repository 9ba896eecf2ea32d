// Finds the screen position of static objects in the previous frame.
uniform mat4 _Reprojection; // from the clip space of this frame to that of the previous one
uniform vec4 _Jitter; // xy: the jitter offset of the image

vec2 CameraMotion(vec2 uv, float depth)
{
    vec4 previous = _Reprojection * vec4(vec3(uv, depth) * 2.0 - 1.0, 1.0);
    return uv + _Jitter.xy - (previous.xy / previous.w * 0.5 + 0.5);
}

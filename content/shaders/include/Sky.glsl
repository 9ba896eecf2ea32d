// Draws the sky behind everything: three corners without a mesh that cover the picture at the far plane, or a mesh around the eye. The
// shader has a function SkyColor for its fragments; with PREPARES_SKY it also has a PrepareSky for what is the same all over the sky.
@pass Sky
@cull off
@depth LessEqual keep

@vertex
#include "Vertex.glsl"
out vec3 skyDirection;

void main()
{
#ifdef PREPARES_SKY
    PrepareSky();
#endif
    // Turned as the camera is, but never nearer to the mesh.
    mat3 turned = mat3(_ViewMatrix);
    if (inPosition != vec3(0.0))
    {
        vec3 place = turned * inPosition;
        gl_Position = (_ProjectionMatrix * vec4(place, 1.0)).xyww;
        // Without perspective all of the picture looks the same way: what lies there fills it, and what lies behind is left out.
        if (_ProjectionMatrix[3][3] == 1.0)
            gl_Position = vec4(place.xy * 1e4, place.z < 0.0 ? 1.0 : 2.0, 1.0);
        skyDirection = inPosition;
        return;
    }
    vec2 corner = vec2(gl_VertexID == 2 ? 3.0 : -1.0, gl_VertexID == 1 ? 3.0 : -1.0);
    gl_Position = vec4(corner, 1.0, 1.0);
    // Where the corner looks to: through the projection into view space, then turned into the world.
    vec4 seen = inverse(_ProjectionMatrix) * vec4(corner, 1.0, 1.0);
    skyDirection = transpose(turned) * (seen.xyz / seen.w);
}

@fragment
#include "Air.glsl"
in vec3 skyDirection;
out vec4 color;

// The haze belongs to the sky; fog lies before it, unless it looks like the sky itself.
void main()
{
    vec3 way = normalize(skyDirection);
    vec4 fog = g_SceneFogColor.a > 0.0 ? SceneFog(way * 1e4, g_SceneFogColor.rgb) : vec4(0.0, 0.0, 0.0, 1.0);
    color = vec4(SkyColor(way) * fog.a + fog.rgb, 1.0);
}

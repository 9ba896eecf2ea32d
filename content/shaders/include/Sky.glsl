// Draws the sky behind all objects: a triangle at the far plane that covers the screen, or a mesh around the camera. The shader
// defines the function SkyColor for its fragments. With PREPARES_SKY it also defines PrepareSky, which the vertex stage calls
// for constant values.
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
    // The sky rotates with the camera but does not move.
    mat3 rotation = mat3(_ViewMatrix);
    if (inPosition != vec3(0.0))
    {
        vec3 position = rotation * inPosition;
        gl_Position = (_ProjectionMatrix * vec4(position, 1.0)).xyww;
        // An orthographic camera looks in one direction everywhere. Fill the screen with the part of the mesh in front, and
        // clip the part behind.
        if (_ProjectionMatrix[3][3] == 1.0)
            gl_Position = vec4(position.xy * 1e4, position.z < 0.0 ? 1.0 : 2.0, 1.0);
        skyDirection = inPosition;
        return;
    }
    vec2 corner = vec2(gl_VertexID == 2 ? 3.0 : -1.0, gl_VertexID == 1 ? 3.0 : -1.0);
    gl_Position = vec4(corner, 1.0, 1.0);
    // Calculate the world direction of the corner.
    vec4 view = inverse(_ProjectionMatrix) * vec4(corner, 1.0, 1.0);
    skyDirection = transpose(rotation) * (view.xyz / view.w);
}

@fragment
#include "Air.glsl"
in vec3 skyDirection;
out vec4 color;

// The haze is part of the sky. Fog covers it, except if the fog has the colors of the sky.
void main()
{
    vec3 direction = normalize(skyDirection);
    vec4 fog = g_SceneFogColor.a > 0.0 ? SceneFog(direction * 1e4, g_SceneFogColor.rgb) : vec4(0.0, 0.0, 0.0, 1.0);
    color = vec4(SkyColor(direction) * fog.a + fog.rgb, 1.0);
}

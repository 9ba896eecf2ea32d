// Draws the sky behind everything: three corners without a mesh that cover the picture at the far plane.
@pass Sky
@cull off
@depth LessEqual keep

@vertex
out vec3 skyDirection;

void main()
{
    vec2 corner = vec2(gl_VertexID == 2 ? 3.0 : -1.0, gl_VertexID == 1 ? 3.0 : -1.0);
    gl_Position = vec4(corner, 1.0, 1.0);
    // Where the corner looks to: through the projection into view space, then turned into the world.
    vec4 seen = inverse(_ProjectionMatrix) * vec4(corner, 1.0, 1.0);
    skyDirection = transpose(mat3(_ViewMatrix)) * (seen.xyz / seen.w);
}

@fragment
in vec3 skyDirection;
out vec4 color;

void main() { color = vec4(SkyColor(normalize(skyDirection)), 1.0); }

// Lens flares of bright lights.
#include "Camera.glsl"
uniform vec4 BufferSizeAndInvSize; // the size of the reduced image

@pass Sprites
@depth off
@cull off
@blend One One

@vertex
#include "Vertex.glsl"
uniform sampler2D InputTexture;
uniform vec4 TileCount;
uniform float KernelSize, KernelAreaInverse, Threshold;
out vec2 uv;
flat out vec3 light;

// Creates a sprite for each group of four texels. Sprites of dark texels are moved off the screen.
void main()
{
    int index = gl_InstanceID;
    ivec2 tiles = (ivec2(TileCount.xy) + 1) / 2;
    ivec2 tile = ivec2(index % tiles.x, index / tiles.x);
    ivec2 last = ivec2(TileCount.xy) - 1;
    vec3 sum = vec3(0.0);
    for (int i = 0; i < 4; i++)
        sum += texelFetch(InputTexture, min(tile * 2 + ivec2(i & 1, i >> 1), last), 0).rgb;
    sum *= 0.25;
    float brightness = dot(sum, vec3(0.2126729, 0.7151522, 0.072175));
    light = sum * clamp((brightness - Threshold) * 0.5, 0.0, 1.0) * KernelAreaInverse * 4.0;
    int corner = int(inPosition.x);
    uv = vec2(corner == 1 || corner == 2 || corner == 4, corner == 2 || corner == 4 || corner == 5);
    vec2 position = (vec2(tile) * 2.0 + 1.0 + (uv - 0.5) * KernelSize) * BufferSizeAndInvSize.zw;
    gl_Position = brightness > Threshold ? vec4(position * 2.0 - 1.0, 0.0, 1.0) : vec4(2.0, 2.0, 2.0, 1.0);
}

@fragment
uniform sampler2D BokehTexture;
in vec2 uv;
flat in vec3 light;
out vec4 color;
void main() { color = vec4(light * texture(BokehTexture, uv).r, 0.0); }

@pass Ghost
@depth off
@cull off
@blend One One

@vertex
#include "Vertex.glsl"
uniform vec4 PosScaleBias;
out vec2 uv;

void main()
{
    uv = inUV0.xy;
    vec2 position = (inPosition.xy * PosScaleBias.xy + PosScaleBias.zw) * BufferSizeAndInvSize.zw;
    gl_Position = vec4(position * 2.0 - 1.0, 0.0, 1.0);
}

@fragment
#include "Upsampling.glsl"
uniform sampler2D InputTexture;
uniform vec4 FlareColor;
in vec2 uv;
out vec4 color;

// Fade out the edges of the image, because they would be visible in the flares.
void main()
{
    vec2 edge = smoothstep(0.0, 0.1, uv) * smoothstep(0.0, 0.1, 1.0 - uv);
    color = vec4(SampleSmooth(InputTexture, uv) * FlareColor.rgb * edge.x * edge.y, 0.0);
}

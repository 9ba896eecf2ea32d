// How much of a scratch card is gone. Each pixel of the target measures its part of the mask, so that one pixel measures all of it.
@cull off
@depth off

@vertex
#include "Vertex.glsl"
#include "Camera.glsl"
out vec2 uv;
void main()
{
    uv = inUV0.xy;
    gl_Position = _ViewProjectionMatrix * vec4(inPosition, 1.0);
}

@fragment
in vec2 uv;
out vec4 color; // red: how much is gone; alpha: how much counts

float Counts(vec2 place);

void main()
{
    ivec2 size = textureSize(_MainTex, 0);
    vec2 part = vec2(dFdx(uv.x), dFdy(uv.y));
    // Neighbours must find the same edge, so it is kept off whole numbers.
    ivec2 first = ivec2(floor((uv - part * 0.5) * size + 0.03));
    ivec2 end = ivec2(floor((uv + part * 0.5) * size + 0.03));
    float gone = 0.0;
    float all = 0.0;
    for (int y = first.y; y < end.y; y++)
        for (int x = first.x; x < end.x; x++)
        {
            float counts = Counts((vec2(x, y) + 0.5) / size);
            gone += texelFetch(_MainTex, ivec2(x, y), 0).r * counts;
            all += counts;
        }
    color = vec4(all > 0.0 ? gone / all : 0.0, 0.0, 0.0, all / float(size.x * size.y));
}

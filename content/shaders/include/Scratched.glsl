// Measures how much of a scratch card is scratched off. Each target pixel measures its part of the mask, so a target with a
// single pixel measures the whole card.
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
out vec4 color; // red: the scratched fraction; alpha: the fraction of the card that counts

float CountedWeight(vec2 position);

void main()
{
    ivec2 size = textureSize(_MainTex, 0);
    vec2 pixelSize = vec2(dFdx(uv.x), dFdy(uv.y));
    // Adjacent pixels must calculate the same edge. The small offset avoids rounding errors at whole numbers.
    ivec2 first = ivec2(floor((uv - pixelSize * 0.5) * size + 0.03));
    ivec2 end = ivec2(floor((uv + pixelSize * 0.5) * size + 0.03));
    float scratched = 0.0;
    float total = 0.0;
    for (int y = first.y; y < end.y; y++)
        for (int x = first.x; x < end.x; x++)
        {
            float weight = CountedWeight((vec2(x, y) + 0.5) / size);
            scratched += texelFetch(_MainTex, ivec2(x, y), 0).r * weight;
            total += weight;
        }
    color = vec4(total > 0.0 ? scratched / total : 0.0, 0.0, 0.0, total / float(size.x * size.y));
}

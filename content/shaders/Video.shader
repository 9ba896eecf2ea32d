// Converts video frames from YCbCr to RGB. "_MainTex" is the luma, "_Blueness" is Cb and "_Redness" is Cr.
@property texture2D _MainTex = black
@property texture2D _Blueness = gray
@property texture2D _Redness = gray
@property vector _Weights = 0.2126 0.0722 0 0

@pass Picture
@cull off
@depth off

@vertex
#include "Vertex.glsl"
#include "Camera.glsl"
out vec2 uv;
void main()
{
    // Video frames start with their top row.
    uv = vec2(inUV0.x, 1.0 - inUV0.y);
    gl_Position = _ViewProjectionMatrix * vec4(inPosition, 1);
}

@fragment
#include "SeenColors.glsl"
in vec2 uv;
out vec4 color;
void main()
{
    float luma = (texture(_MainTex, uv).r * 255.0 - 16.0) / 219.0;
    float cb = (texture(_Blueness, uv).r * 255.0 - 128.0) / 224.0;
    float cr = (texture(_Redness, uv).r * 255.0 - 128.0) / 224.0;
    float red = luma + 2.0 * (1.0 - _Weights.x) * cr;
    float blue = luma + 2.0 * (1.0 - _Weights.y) * cb;
    float green = (luma - _Weights.x * red - _Weights.y * blue) / (1.0 - _Weights.x - _Weights.y);
    color = vec4(SrgbToLinear(clamp(vec3(red, green, blue), 0.0, 1.0)), 1.0);
}

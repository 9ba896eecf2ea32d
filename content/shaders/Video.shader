// Makes colours of a video's pictures: "_MainTex" is the brightness, the two others say how much bluer and redder a point is than that.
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
    // Videos begin with their top row.
    uv = vec2(inUV0.x, 1.0 - inUV0.y);
    gl_Position = _ViewProjectionMatrix * vec4(inPosition, 1);
}

@fragment
#include "SeenColors.glsl"
in vec2 uv;
out vec4 color;
void main()
{
    float light = (texture(_MainTex, uv).r * 255.0 - 16.0) / 219.0;
    float bluer = (texture(_Blueness, uv).r * 255.0 - 128.0) / 224.0;
    float redder = (texture(_Redness, uv).r * 255.0 - 128.0) / 224.0;
    float red = light + 2.0 * (1.0 - _Weights.x) * redder;
    float blue = light + 2.0 * (1.0 - _Weights.y) * bluer;
    float green = (light - _Weights.x * red - _Weights.y * blue) / (1.0 - _Weights.x - _Weights.y);
    color = vec4(SeenToLight(clamp(vec3(red, green, blue), 0.0, 1.0)), 1.0);
}

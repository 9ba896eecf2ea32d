// A picture thrown down, along the object's y axis, on everything solid within its box: a cube of side 1 around the object.
@queue Geometry
@property texture2D _BaseMap = white
@property color _BaseColor = 1 1 1 1
@property float _Smoothness = 0.3
@include "ObjectShader.glsl"

#ifdef VERTEX
flat out mat4 screenToBox;

void PlaceBox()
{
    PassObject();
    mat4 boxToScreen = _ViewProjectionMatrix * ObjectToWorld();
    boxToScreen[3] = OnScreen(ObjectToWorld()[3].xyz);
    screenToBox = inverse(boxToScreen);
    gl_Position = boxToScreen * vec4(inPosition, 1.0);
}
#else
flat in mat4 screenToBox;
uniform sampler2D _CameraDepthTexture;

// What the decal does to the surface that is seen here, at the depth that was read from the texture.
Surface ReadDecal(float depth, out vec3 position)
{
    vec4 h = screenToBox * vec4(vec3(gl_FragCoord.xy * _ScreenSize.zw, depth) * 2.0 - 1.0, 1.0);
    vec3 place = h.xyz / h.w;
    // At the edges of triangles, pixels that only help with these differences can read textures but no buffers.
    vec3 right = dFdx(place);
    vec3 up = dFdy(place);
    mat4 toWorld = ObjectToWorld();
    position = (toWorld * vec4(place, 1.0)).xyz;
    vec3 normal = normalize(cross(mat3(toWorld) * up, mat3(toWorld) * right));
    // Neighbours can lie far apart here, so the level of the picture comes from the size of a pixel at this distance.
    float pixel = 2.0 / (h.w * _ProjectionMatrix[1][1] * _ScreenSize.y);
    float texels = pixel / length(toWorld[0].xyz) * float(textureSize(_BaseMap, 0).x);
    vec4 color = textureLod(_BaseMap, place.xz + 0.5, log2(max(texels, 1.0))) * _BaseColor;
    // It would smear down walls, and down the clothes of who stands on it.
    color.a *= smoothstep(0.4, 0.7, dot(normal, normalize(toWorld[1].xyz)));
    if (any(greaterThan(abs(place), vec3(0.5))) || color.a <= 0.0)
        discard;
    Surface s = NewSurface(color.rgb, color.a, normal);
    s.smoothness = _Smoothness;
    Wet(s, position);
    return s;
}
#endif

@pass Forward
@tag LightMode ForwardDecal
@cull front
@depth GreaterEqual keep
@blend SrcAlpha OneMinusSrcAlpha Zero One

@vertex
void main() { PlaceBox(); }

@fragment
#include "Lighting.glsl"
out vec4 color;

void main()
{
    vec3 position;
    Surface s = ReadDecal(texelFetch(_CameraDepthTexture, ivec2(gl_FragCoord.xy), 0).r, position);
    color = vec4(ThroughAir(Light(s, position), position), s.alpha);
}

// The surface keeps its normal and smoothness, which are packed too tightly to be blended.
@pass Deferred
@tag LightMode DeferredDecal
@cull front
@depth GreaterEqual keep
@blend SrcAlpha OneMinusSrcAlpha Zero One
@colormask 2: 0

@vertex
void main() { PlaceBox(); }

@fragment
#include "Lighting.glsl"
#include "GBufferPacking.glsl"
layout(location = 0) out vec4 color;
layout(location = 1) out vec4 albedo;
layout(location = 2) out vec4 normal;

void main()
{
    vec3 position;
    Surface s = ReadDecal(UnpackDepth(texelFetch(_CameraDepthTexture, ivec2(gl_FragCoord.xy), 0).rgb), position);
    color = vec4(ThroughAir(Ambient(s, position, ToEye(position)), position), s.alpha);
    albedo = vec4(PackAlbedo(s.albedo), s.alpha);
    normal = vec4(0.0);
}

// Projects a texture along the object's y axis onto all opaque surfaces in its box, a unit cube around the object.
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
    boxToScreen[3] = WorldToClip(ObjectToWorld()[3].xyz);
    screenToBox = inverse(boxToScreen);
    gl_Position = boxToScreen * vec4(inPosition, 1.0);
}
#else
flat in mat4 screenToBox;
uniform sampler2D _CameraDepthTexture;

// Returns the decal for the surface at this pixel, from the depth in the depth texture.
Surface ReadDecal(float depth, out vec3 position)
{
    vec4 h = screenToBox * vec4(vec3(gl_FragCoord.xy * _ScreenSize.zw, depth) * 2.0 - 1.0, 1.0);
    vec3 boxPosition = h.xyz / h.w;
    // Read the object buffer after the derivatives. Helper pixels at triangle edges can read textures but no buffers.
    vec3 right = dFdx(boxPosition);
    vec3 up = dFdy(boxPosition);
    mat4 toWorld = ObjectToWorld();
    position = (toWorld * vec4(boxPosition, 1.0)).xyz;
    vec3 normal = normalize(cross(mat3(toWorld) * up, mat3(toWorld) * right));
    // Adjacent pixels can be far apart in the world, so derivatives cannot select the mip level. Use the size of a pixel at
    // this distance.
    float pixelSize = 2.0 / (h.w * _ProjectionMatrix[1][1] * _ScreenSize.y);
    float texels = pixelSize / length(toWorld[0].xyz) * float(textureSize(_BaseMap, 0).x);
    vec4 color = textureLod(_BaseMap, boxPosition.xz + 0.5, log2(max(texels, 1.0))) * _BaseColor;
    // Hide the decal on walls and on the sides of characters, where it would be stretched.
    color.a *= smoothstep(0.4, 0.7, dot(normal, normalize(toWorld[1].xyz)));
    if (any(greaterThan(abs(boxPosition), vec3(0.5))) || color.a <= 0.0)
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
    color = vec4(ApplyAir(LightSurface(s, position), position), s.alpha);
}

// The surface keeps its normal and smoothness, because their packed values cannot be blended.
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
    color = vec4(ApplyAir(Ambient(s, position, ToCamera(position)), position), s.alpha);
    albedo = vec4(PackAlbedo(s.albedo), s.alpha);
    normal = vec4(0.0);
}

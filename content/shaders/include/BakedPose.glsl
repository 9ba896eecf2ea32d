// Vertex animation for crowds: each vertex follows its bones, whose poses are baked into a texture. A frame of an animation is
// a block of texels. Each bone has three texels, which are the rows of its skinning matrix.
#define POSES_VERTICES
@property texture2D _boneTexture = black
@property int _boneTextureWidth = 1
@property int _boneTextureHeight = 1
@property int _boneTextureBlockWidth = 1
@property int _boneTextureBlockHeight = 1
@include "ObjectShader.glsl"

#ifdef VERTEX
// Returns the column and row of an index in a grid of this width. It avoids integer division, which is slow on the CPU.
ivec2 ColumnAndRow(int index, int width)
{
    int row = int((float(index) + 0.5) / float(width));
    return ivec2(index - row * width, row);
}

// Adds the weighted bone matrices of a frame. inColor contains the bone weights, inUV2 the bone indices and inUV3 the vertex
// color. The loops here and below save time with software rendering: it computes both sides of a branch but leaves a loop when
// no vertex needs it.
void AddPose(inout mat3x4 rows, int frame, float poseWeight)
{
    int blocksPerRow = max(_boneTextureWidth / _boneTextureBlockWidth, 1);
    ivec2 block = ColumnAndRow(frame, blocksPerRow) * ivec2(_boneTextureBlockWidth, _boneTextureBlockHeight);
    int bones = inColor.w > 0.0 ? 4 : inColor.z > 0.0 ? 3 : inColor.y > 0.0 ? 2 : 1;
    for (int i = 0; i < bones; i++)
    {
        float weight = max(inColor[i], 0.0) * poseWeight;
        ivec2 bone = block + ColumnAndRow(int(inUV2[i]) * 3, _boneTextureBlockWidth);
        rows[0] += texelFetch(_boneTexture, bone, 0) * weight;
        rows[1] += texelFetch(_boneTexture, bone + ivec2(1, 0), 0) * weight;
        rows[2] += texelFetch(_boneTexture, bone + ivec2(2, 0), 0) * weight;
    }
}

// Returns the matrix from the bind pose to the current pose.
mat4 VertexPose()
{
    vec4 values = InstanceValues();
    float frameIndex = values.x;
    float preFrameIndex = values.y;
    float transitionProgress = preFrameIndex < 0.0 ? 1.0 : values.z;
    // Blend the two baked poses around a fractional frame, and the same for the previous animation during a transition.
    int poses = transitionProgress < 1.0 ? 4 : fract(frameIndex) > 0.0 ? 2 : 1;
    mat3x4 rows = mat3x4(0.0);
    for (int i = 0; i < poses; i++)
    {
        float frame = i < 2 ? frameIndex : preFrameIndex;
        float weight = i < 2 ? transitionProgress : 1.0 - transitionProgress;
        float fraction = fract(frame);
        bool isNext = fraction > 0.0 && (i & 1) == 1;
        AddPose(rows, int(frame) + int(isNext), weight * ((i & 1) == 1 ? fraction : 1.0 - fraction));
    }
    return transpose(mat4(rows[0], rows[1], rows[2], vec4(0.0, 0.0, 0.0, 1.0)));
}

mat4 VertexToWorld() { return ObjectToWorld() * VertexPose(); }

vec4 VertexColor() { return inUV3; }
#else
// The lights of single figures are not known, so use the lights of the view's cells.
#define FINDS_LIGHTS
#include "LightGrid.glsl"
readonly buffer NumCulledLightsGrid { uint cellLights[]; };
readonly buffer CulledLightDataGrid { uint culledLights[]; };
uint firstLight;

uint CountLights(vec3 position)
{
    uint cell = CellAt(gl_FragCoord.xy, -(_ViewMatrix * vec4(position, 1.0)).z);
    firstLight = cellLights[cell * 2u + 1u];
    return cellLights[cell * 2u];
}

uint LightAt(uint i) { return culledLights[firstLight + i]; }
float LightWeightAt(uint i) { return 1.0; }
#endif

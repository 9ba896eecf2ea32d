// Figures of a crowd: each vertex follows its bones, whose poses lie in a texture. A frame of an animation is a block of texels, with
// three for each bone: the rows of the matrix that leads from the figure's mesh to its pose.
#define POSES_VERTICES
@property texture2D _boneTexture = black
@property int _boneTextureWidth = 1
@property int _boneTextureHeight = 1
@property int _boneTextureBlockWidth = 1
@property int _boneTextureBlockHeight = 1
@include "ObjectShader.glsl"

#ifdef VERTEX
// Where something lies that is counted in rows of this width. Whole numbers take the processor much longer to divide.
ivec2 InRows(int number, int width)
{
    int row = int((float(number) + 0.5) / float(width));
    return ivec2(number - row * width, row);
}

// Colours hold the shares of the vertex's bones, the third texture coordinates their numbers, the fourth the colour. Here and below it is
// loops that spare work: where the processor draws, it goes through both sides of a branch, but leaves a loop when no vertex needs it.
void AddPose(inout mat3x4 rows, int frame, float share)
{
    int across = max(_boneTextureWidth / _boneTextureBlockWidth, 1);
    ivec2 block = InRows(frame, across) * ivec2(_boneTextureBlockWidth, _boneTextureBlockHeight);
    int bones = inColor.w > 0.0 ? 4 : inColor.z > 0.0 ? 3 : inColor.y > 0.0 ? 2 : 1;
    for (int i = 0; i < bones; i++)
    {
        float weight = max(inColor[i], 0.0) * share;
        ivec2 bone = block + InRows(int(inUV2[i]) * 3, _boneTextureBlockWidth);
        rows[0] += texelFetch(_boneTexture, bone, 0) * weight;
        rows[1] += texelFetch(_boneTexture, bone + ivec2(1, 0), 0) * weight;
        rows[2] += texelFetch(_boneTexture, bone + ivec2(2, 0), 0) * weight;
    }
}

// From the figure's mesh to its pose.
mat4 VertexPose()
{
    vec4 values = InstanceValues();
    float frameIndex = values.x;
    float preFrameIndex = values.y;
    float transitionProgress = preFrameIndex < 0.0 ? 1.0 : values.z;
    // The two baked poses around a place in an animation, unless it is at one of them, and the same for the one before.
    int poses = transitionProgress < 1.0 ? 4 : fract(frameIndex) > 0.0 ? 2 : 1;
    mat3x4 rows = mat3x4(0.0);
    for (int i = 0; i < poses; i++)
    {
        float frame = i < 2 ? frameIndex : preFrameIndex;
        float share = i < 2 ? transitionProgress : 1.0 - transitionProgress;
        float along = fract(frame);
        bool isNext = along > 0.0 && (i & 1) == 1;
        AddPose(rows, int(frame) + int(isNext), share * ((i & 1) == 1 ? along : 1.0 - along));
    }
    return transpose(mat4(rows[0], rows[1], rows[2], vec4(0.0, 0.0, 0.0, 1.0)));
}

mat4 VertexToWorld() { return ObjectToWorld() * VertexPose(); }

vec4 VertexColor() { return inUV3; }
#else
// Nobody has found out which lamps reach each figure: the cells of the view know.
#define FINDS_LAMPS
#include "LightGrid.glsl"
readonly buffer NumCulledLightsGrid { uint lampsOfCells[]; };
readonly buffer CulledLightDataGrid { uint culledLamps[]; };
uint firstLamp;

uint CountLamps(vec3 position)
{
    uint cell = CellAt(gl_FragCoord.xy, -(_ViewMatrix * vec4(position, 1.0)).z);
    firstLamp = lampsOfCells[cell * 2u + 1u];
    return lampsOfCells[cell * 2u];
}

uint LampAt(uint i) { return culledLamps[firstLamp + i]; }
float LampShareAt(uint i) { return 1.0; }
#endif

// Figures of a crowd: each vertex follows its bones, whose poses lie in a texture. A frame of an animation is a block of texels, with
// three for each bone: the rows of the matrix that leads from the figure's mesh to its pose.
#define POSES_VERTICES
@property texture2D _boneTexture = black
@property int _boneTextureWidth = 1
@property int _boneTextureHeight = 1
@property int _boneTextureBlockWidth = 1
@property int _boneTextureBlockHeight = 1
@property float _figureReach = 1000 // how far the figure reaches from its place
@include "ObjectShader.glsl"

#ifdef VERTEX
// Colours hold the shares of the vertex's bones, the third texture coordinates their numbers, the fourth the colour.
void AddPose(inout mat3x4 rows, int frame, float share)
{
    int across = max(_boneTextureWidth / _boneTextureBlockWidth, 1);
    ivec2 block = ivec2(frame % across, frame / across) * ivec2(_boneTextureBlockWidth, _boneTextureBlockHeight);
    for (int i = 0; i < 4; i++)
    {
        float weight = inColor[i] * share;
        if (weight <= 0.0)
            continue;
        int texel = int(inUV2[i]) * 3;
        ivec2 bone = block + ivec2(texel % _boneTextureBlockWidth, texel / _boneTextureBlockWidth);
        rows[0] += texelFetch(_boneTexture, bone, 0) * weight;
        rows[1] += texelFetch(_boneTexture, bone + ivec2(1, 0), 0) * weight;
        rows[2] += texelFetch(_boneTexture, bone + ivec2(2, 0), 0) * weight;
    }
}

// The two baked poses around a place in an animation, each with its share.
void AddMoment(inout mat3x4 rows, float frame, float share)
{
    float along = fract(frame);
    AddPose(rows, int(frame), share * (1.0 - along));
    if (along > 0.0)
        AddPose(rows, int(frame) + 1, share * along);
}

// Whether the whole figure lies beside the picture, or the tile of the shadow map.
bool IsAside(vec3 place, float reach)
{
    mat4 rows = transpose(_ViewProjectionMatrix);
    for (int axis = 0; axis < 2; axis++)
    {
        vec4 left = rows[3] + rows[axis];
        vec4 right = rows[3] - rows[axis];
        if (dot(left, vec4(place, 1.0)) < -reach * length(left.xyz) || dot(right, vec4(place, 1.0)) < -reach * length(right.xyz))
            return true;
    }
    return false;
}

// From the figure's mesh to its pose.
mat4 VertexPose()
{
    mat4 toWorld = ObjectToWorld();
    // Then it shrinks to a point: finding its pose is most of the work.
    if (IsAside(toWorld[3].xyz, _figureReach * length(toWorld[0].xyz)))
        return mat4(0.0);
    vec4 values = InstanceValues();
    float frameIndex = values.x;
    float preFrameIndex = values.y;
    float transitionProgress = preFrameIndex < 0.0 ? 1.0 : values.z;
    mat3x4 rows = mat3x4(0.0);
    AddMoment(rows, frameIndex, transitionProgress);
    if (transitionProgress < 1.0)
        AddMoment(rows, preFrameIndex, 1.0 - transitionProgress);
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

using Engine;

namespace NimbraRenderer;

/// <summary>The camera as it is in this frame.</summary>
[ScriptApi(WithoutMembers = true)]
public sealed class CameraData
{
    public Matrix4x4 ViewMatrix;
    public Matrix4x4 PreViewMatrix;

    /// <summary>What is drawn with. Features that want to sample between pixels shift it a little.</summary>
    public Matrix4x4 ProjectionMatrix;

    /// <summary>The last frame's, never shifted.</summary>
    public Matrix4x4 PreProjectionMatrix;
    public Matrix4x4 NoJitterProjectMatrix;

    /// <summary>The way from where the eye was in the last frame.</summary>
    internal Vector3 moved;
    internal Vector3 position;

    public Camera camera = null!;

    /// <summary>The texture that the camera draws to; none for the window.</summary>
    public RenderTexture? targetTexture;

    /// <summary>
    /// The camera adds to what others have drawn for its target: to their picture, or, where there is none in this frame, straight to
    /// the target. It finishes nothing, so no feature brings its picture anywhere.
    /// </summary>
    public bool drawsOver;

    /// <summary>What colour textures of the camera's size are described by.</summary>
    public TextureDesc targetDesc;

    /// <summary>The share of the target's size that the camera renders at.</summary>
    public float renderScale = 1f;
    public float aspectRatio;

    /// <summary>The size to render at.</summary>
    public float pixelWidth;
    public float pixelHeight;

    /// <summary>That size has changed with this frame.</summary>
    public bool pixelSizeReset = true;
    public RenderPathQuality renderPathQuality;

    /// <summary>Shaders have to be told the quality.</summary>
    public bool isDirty;

    /// <summary>The display wants colours that the picture has to be converted to at the end.</summary>
    public bool needConvertBackBuffer;

    /// <summary>By how much of a pixel the projection is shifted.</summary>
    public float jitterX;
    public float jitterY;

    /// <summary>The same for smoothing over several frames, and where the camera is in the row of places.</summary>
    internal Vector2 smoothingOffset;
    internal int smoothingSample;
    internal int jitterSample;
    public readonly Frustum frustum = new();

    public static bool IsCameraProjectionMatrixFlipped() => DeviceInfo.textureOriginAtTop;

    public Matrix4x4 GetGPUProjectionMatrix() => GetGPUProjectionMatrix(ProjectionMatrix);

    public Matrix4x4 GetGPUNoJitterProjectionMatrix() => GetGPUProjectionMatrix(NoJitterProjectMatrix);

    /// <summary>A projection as the device takes it.</summary>
    public static Matrix4x4 GetGPUProjectionMatrix(in Matrix4x4 projection) =>
        DeviceInfo.GetGPUProjectionMatrix(projection, IsCameraProjectionMatrixFlipped());
}

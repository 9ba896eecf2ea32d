using Engine;

namespace NimbraRenderer;

/// <summary>The properties of a camera in the current frame.</summary>
[ScriptApi(WithoutMembers = true)]
public sealed class CameraData
{
    public Matrix4x4 ViewMatrix;
    public Matrix4x4 PreViewMatrix;

    /// <summary>The projection matrix for rendering. Features can add subpixel jitter.</summary>
    public Matrix4x4 ProjectionMatrix;

    /// <summary>The projection matrix of the previous frame, without jitter.</summary>
    public Matrix4x4 PreProjectionMatrix;
    public Matrix4x4 NoJitterProjectMatrix;

    /// <summary>The movement of the camera since the previous frame, in world space.</summary>
    internal Vector3 movement;
    internal Vector3 position;

    public Camera camera = null!;

    /// <summary>The texture to which the camera renders, or null for the window.</summary>
    public RenderTexture? targetTexture;

    /// <summary>
    /// Whether the camera draws over the output of other cameras: into their shared frame, or directly to the target if there is
    /// none. Such a camera does not run the final passes of a frame.
    /// </summary>
    public bool drawsOverOthers;

    /// <summary>The description on which the camera's color textures are based.</summary>
    public TextureDesc targetDesc;

    /// <summary>The render size as a fraction of the target's size.</summary>
    public float renderScale = 1f;
    public float aspectRatio;

    /// <summary>The render size in pixels.</summary>
    public float pixelWidth;
    public float pixelHeight;

    /// <summary>Whether the render size has changed since the previous frame.</summary>
    public bool pixelSizeReset = true;
    public RenderPathQuality renderPathQuality;

    /// <summary>Whether the quality keywords must be set in this frame.</summary>
    public bool isDirty;

    /// <summary>Whether the display requires a color conversion at the end of the frame.</summary>
    public bool needConvertBackBuffer;

    /// <summary>
    /// The horizontal jitter in pixels from <see cref="RenderFeatureMotionVector"/>. While TAA is active, the projection uses
    /// <see cref="taaJitter"/> instead.
    /// </summary>
    public float jitterX;
    public float jitterY;

    /// <summary>The jitter of TAA in pixels.</summary>
    internal Vector2 taaJitter;

    /// <summary>The index of the camera's next offset in the jitter sequence of TAA.</summary>
    internal int taaSampleIndex;

    /// <summary>The index of the camera's next offset in the jitter sequence that is used without TAA.</summary>
    internal int jitterSampleIndex;
    public readonly Frustum frustum = new();

    public static bool IsCameraProjectionMatrixFlipped() => DeviceInfo.textureOriginAtTop;

    public Matrix4x4 GetGPUProjectionMatrix() => GetGPUProjectionMatrix(ProjectionMatrix);

    public Matrix4x4 GetGPUNoJitterProjectionMatrix() => GetGPUProjectionMatrix(NoJitterProjectMatrix);

    /// <summary>Converts a projection matrix to the conventions of the GPU.</summary>
    public static Matrix4x4 GetGPUProjectionMatrix(in Matrix4x4 projection) =>
        DeviceInfo.GetGPUProjectionMatrix(projection, IsCameraProjectionMatrixFlipped());
}

using Engine.Rendering;

namespace Engine;

[ScriptApi]
public enum CameraType
{
    Game = 1,
    SceneView = 2,
    Preview = 4,
    VR = 8,
    Reflection = 16,
}

/// <summary>Specifies what a camera clears in its target before it draws the scene.</summary>
[ScriptApi]
public enum CameraClearFlags
{
    Skybox = 1,
    SolidColor = 2,
    Depth = 3,
    Nothing = 4,
}

/// <summary>
/// Specifies textures for later passes of a camera. Pipelines set <see cref="DepthTextureMode.MotionVectors"/> if they need it;
/// the other values have no effect.
/// </summary>
[ScriptApi]
[Flags]
public enum DepthTextureMode
{
    None = 0,
    Depth = 1,
    DepthNormals = 2,
    MotionVectors = 4,
}

/// <summary>
/// A camera, which looks along the +z axis of its object. A disabled camera or a camera on an inactive object does not render
/// automatically, but its projection methods still work.
/// </summary>
[ScriptApi]
public sealed partial class Camera : Component, ICopyHook
{
    const string MainTag = "MainCamera";

    static readonly List<Camera> enabledCameras = [];

    public CameraType cameraType = CameraType.Game;

    /// <summary>The rendering order: cameras with a lower depth render first.</summary>
    public float depth;
    public CameraClearFlags clearFlags = CameraClearFlags.Skybox;
    public Color backgroundColor = new(0.19f, 0.3f, 0.47f, 0f);

    /// <summary>The layers that the camera renders.</summary>
    public LayerMask cullingMask = LayerMask.All;

    /// <summary>Gets or sets the vertical field of view in degrees, from 0.01 to 179.</summary>
    [Stored]
    public float fieldOfView
    {
        get => Math.Clamp(field, 0.01f, 179f);
        set;
    } = 60f;

    /// <summary>Gets or sets the distance of the near plane. For a perspective camera it is always greater than 0.</summary>
    [Stored]
    public float nearClipPlane
    {
        get => field > 0f || orthographic ? field : 0.01f;
        set;
    } = 0.3f;
    public float farClipPlane = 1000f;
    public bool orthographic;

    /// <summary>Half of the height of an orthographic view, in world units.</summary>
    public float orthographicSize = 5f;

    /// <summary>Has no effect. The value is kept for scripts that read it.</summary>
    public bool allowDynamicResolution;

    /// <summary>The texture that the camera renders to, or null for the window.</summary>
    public RenderTexture? targetTexture;
    public DepthTextureMode depthTextureMode;

    /// <summary>
    /// A texture, for example of a video, that is drawn over the camera's image and below the UI. Its aspect ratio is
    /// preserved.
    /// </summary>
    [NotStored]
    public Texture? overlay;

    internal readonly LightHistory lightHistory = new();
    float? fixedAspect;
    Matrix4x4? fixedProjection;

    /// <summary>Gets the first enabled camera with the tag "MainCamera", or null.</summary>
    public static Camera? main
    {
        get
        {
            foreach (Camera camera in enabledCameras)
                if (camera.Exists() && camera.sceneObject.CompareTag(MainTag))
                    return camera;
            // A component that searches in Awake must also find a camera that is enabled right after it.
            return SceneObject.FindWithTag(MainTag)?.GetComponent<Camera>() is { enabled: true } enabledCamera
                ? enabledCamera
                : null;
        }
    }

    /// <summary>Gets the enabled cameras in the order in which they were enabled.</summary>
    public static Camera[] allCameras => [.. enabledCameras.Where(static camera => camera.Exists())];

    public static int allCamerasCount => enabledCameras.Count(static camera => camera.Exists());

    /// <summary>
    /// Gets the enabled cameras without creating an array. The list can contain cameras that were destroyed in this frame.
    /// </summary>
    [NoVAzaviz]
    public static IReadOnlyList<Camera> EnabledCameras => enabledCameras;

    /// <summary>
    /// Gets whether the camera renders to the window or is the main camera. Cameras that render portraits or screens in the scene
    /// return false.
    /// </summary>
    [NoVAzaviz]
    public bool IsForWindow => !targetTexture.Exists() || this == main;

    public int pixelWidth => targetTexture.Exists() ? targetTexture.width : Screen.width;
    public int pixelHeight => targetTexture.Exists() ? targetTexture.height : Screen.height;

    /// <summary>Gets or sets the ratio of width to height. The default is the aspect ratio of the target.</summary>
    public float aspect
    {
        get => fixedAspect ?? (pixelHeight > 0 ? (float)pixelWidth / pixelHeight : 1f);
        set => fixedAspect = value;
    }

    /// <summary>
    /// Gets the matrix from world space to view space. The view direction is -z; the scale of the object is ignored.
    /// </summary>
    public Matrix4x4 worldToCameraMatrix => CreateViewMatrix(transform.position, transform.rotation);

    public Matrix4x4 cameraToWorldMatrix => worldToCameraMatrix.inverse;

    /// <summary>Gets or sets the projection matrix. Until a matrix is set, it is calculated from the camera's settings.</summary>
    public Matrix4x4 projectionMatrix
    {
        get => fixedProjection ?? CalculateProjection();
        set => fixedProjection = value;
    }

    public void ResetAspect() => fixedAspect = null;

    public void ResetProjectionMatrix() => fixedProjection = null;

    public override void OnEnable() => enabledCameras.Add(this);

    public override void OnDisable()
    {
        enabledCameras.Remove(this);
        CompleteTargetTexture();
    }

    void ICopyHook.OnCopied(Component original, CopyMap copies)
    {
        var camera = (Camera)original;
        (fixedAspect, fixedProjection) = (camera.fixedAspect, camera.fixedProjection);
    }

    /// <summary>
    /// Gets the parameters for culling. Returns false if the camera cannot show anything, for example because its target has no
    /// area.
    /// </summary>
    [NoVAzaviz]
    public bool TryGetCullingParameters(out CullingParameters parameters)
    {
        parameters = default;
        Matrix4x4 projection = projectionMatrix;
        if (pixelWidth <= 0 || pixelHeight <= 0 || projection.inverse == default)
            return false;
        parameters = new()
        {
            camera = this,
            viewMatrix = worldToCameraMatrix,
            projectionMatrix = projection,
            cullingMask = cullingMask,
            cullingOptions = CullingOptions.NeedsLighting | CullingOptions.ShadowCasters,
            shadowDistance = farClipPlane,
            maximumVisibleLights = CullingParameters.DefaultVisibleLights,
        };
        return true;
    }

    /// <summary>
    /// Converts a position from world space to viewport space: x and y are 0 to 1 from the lower left corner, z is the distance
    /// along the view direction. A point behind the camera has a negative distance and appears mirrored.
    /// </summary>
    public Vector3 WorldToViewportPoint(Vector3 position)
    {
        Vector3 viewPosition = worldToCameraMatrix.MultiplyPoint3x4(position);
        Vector4 clip = projectionMatrix * new Vector4(viewPosition, 1f);
        float w = MathF.Abs(clip.w) > 1e-12f ? clip.w : MathF.CopySign(1e-12f, clip.w);
        return new(clip.x / w * 0.5f + 0.5f, clip.y / w * 0.5f + 0.5f, -viewPosition.z);
    }

    /// <summary>
    /// Converts a position from world space to pixels. The z component is the distance along the view direction.
    /// </summary>
    public Vector3 WorldToScreenPoint(Vector3 position) => ToPixels(WorldToViewportPoint(position));

    /// <summary>Converts a viewport position, whose z component is the distance from the camera, to world space.</summary>
    public Vector3 ViewportToWorldPoint(Vector3 position)
    {
        Matrix4x4 projection = projectionMatrix;
        float z = -position.z;
        float w = projection.m32 * z + projection.m33;
        float x = ((position.x * 2f - 1f) * w - projection.m02 * z - projection.m03) / projection.m00;
        float y = ((position.y * 2f - 1f) * w - projection.m12 * z - projection.m13) / projection.m11;
        return transform.position + transform.rotation * new Vector3(x, y, -z);
    }

    public Vector3 ScreenToWorldPoint(Vector3 position) => ViewportToWorldPoint(FromPixels(position));

    /// <summary>
    /// Returns a ray that starts on the near plane and passes through a viewport position. The z component is ignored.
    /// </summary>
    public Ray ViewportPointToRay(Vector3 position)
    {
        Vector3 nearPoint = ViewportToWorldPoint(new(position.x, position.y, nearClipPlane));
        Vector3 fartherPoint = ViewportToWorldPoint(new(position.x, position.y, nearClipPlane + 1f));
        return new(nearPoint, fartherPoint - nearPoint);
    }

    public Ray ScreenPointToRay(Vector3 position) => ViewportPointToRay(FromPixels(position));

    /// <summary>Returns the view matrix of a camera that looks along the +z axis of the rotation.</summary>
    internal static Matrix4x4 CreateViewMatrix(Vector3 position, Quaternion rotation)
    {
        Vector3 right = rotation * Vector3.right;
        Vector3 up = rotation * Vector3.up;
        Vector3 back = rotation * Vector3.back;
        Matrix4x4 view = Matrix4x4.identity;
        view.SetRow(0, new(right, -Vector3.Dot(right, position)));
        view.SetRow(1, new(up, -Vector3.Dot(up, position)));
        view.SetRow(2, new(back, -Vector3.Dot(back, position)));
        return view;
    }

    Vector3 ToPixels(Vector3 p) => new(p.x * pixelWidth, p.y * pixelHeight, p.z);

    Vector3 FromPixels(Vector3 p) => new(p.x / Math.Max(pixelWidth, 1), p.y / Math.Max(pixelHeight, 1), p.z);

    Matrix4x4 CalculateProjection()
    {
        if (!orthographic)
            return Matrix4x4.Perspective(fieldOfView, aspect, nearClipPlane, farClipPlane);
        float halfWidth = orthographicSize * aspect;
        return Matrix4x4.Ortho(-halfWidth, halfWidth, -orthographicSize, orthographicSize, nearClipPlane, farClipPlane);
    }
}

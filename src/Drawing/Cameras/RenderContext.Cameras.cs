namespace Engine.Rendering;

public sealed partial class RenderContext
{
    static readonly CommandBuffer cameraCommands = new() { name = "Camera" };

    /// <summary>Gets the camera that is being rendered, or was rendered last. Null before the first rendering.</summary>
    internal static Camera? CurrentCamera { get; private set; }

    /// <summary>
    /// Sets the global shader values that describe a camera, and the view and projection for subsequent draws. Until the next
    /// call or the end of the frame, the camera's target is <see cref="RenderTargetId.CameraTarget"/>.
    /// </summary>
    /// <param name="withView">
    /// If false, the caller sets the matrices, the camera position and the target size, because they differ from those of the
    /// camera.
    /// </param>
    public void SetupCameraProperties(Camera camera, bool withView = true)
    {
        CurrentCamera = camera;
        RenderTargets.CameraTarget = camera.targetTexture.Exists() ? camera.targetTexture : null;
        if (withView)
            CameraProperties.SetView(cameraCommands, camera);
        CameraProperties.SetCommonValues(cameraCommands, camera);
        cameraCommands.ExecuteAndClear();
    }
}

namespace Engine.Rendering;

public sealed partial class RenderContext
{
    static readonly CommandBuffer cameraCommands = new() { name = "Camera" };

    /// <summary>The camera whose picture is being drawn.</summary>
    internal static Camera? CurrentCamera { get; private set; }

    /// <summary>
    /// Sets the global values that describe a camera, and its view and projection for the draws to come; until the next
    /// call its target is <see cref="RenderTargetId.CameraTarget"/>.
    /// </summary>
    /// <param name="withView">
    /// Without it the caller sets the matrices, the place of the eye and the size of the picture itself, because it draws with
    /// others than the camera's own.
    /// </param>
    public void SetupCameraProperties(Camera camera, bool withView = true)
    {
        CurrentCamera = camera;
        RenderTargets.CameraTarget = camera.targetTexture.Exists() ? camera.targetTexture : null;
        if (withView)
            CameraProperties.SetView(cameraCommands, camera);
        CameraProperties.SetSurroundings(cameraCommands, camera);
        cameraCommands.ExecuteAndClear();
    }
}

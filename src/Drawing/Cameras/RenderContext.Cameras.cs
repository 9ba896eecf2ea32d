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
    public void SetupCameraProperties(Camera camera)
    {
        CurrentCamera = camera;
        RenderTargets.CameraTarget = camera.targetTexture.Exists() ? camera.targetTexture : null;
        CameraProperties.Set(cameraCommands, camera);
        cameraCommands.ExecuteAndClear();
    }
}

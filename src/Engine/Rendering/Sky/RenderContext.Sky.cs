namespace Engine.Rendering;

// The sky, and what shaders know of the camera.
public sealed partial class RenderContext
{
    static readonly CommandBuffer skyCommands = new() { name = "Sky" };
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
        Run(cameraCommands);
    }

    /// <summary>Draws the sky where nothing stands before it: the camera's own, or else the scene's.</summary>
    public void DrawSkyBox(Camera camera)
    {
        FlushPassBuffer();
        Material? sky = camera.GetComponent<Skybox>() is { enabled: true, material: { } own } ? own : SceneLighting.skybox;
        if (!sky.Exists())
            return;
        skyCommands.DrawProcedural(Matrix4x4.identity, sky, 0, MeshTopology.Triangles, 3);
        Run(skyCommands);
    }

    void Run(CommandBuffer commands)
    {
        Execute(commands);
        commands.Clear();
    }
}

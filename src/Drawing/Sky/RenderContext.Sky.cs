namespace Engine.Rendering;

public sealed partial class RenderContext
{
    static readonly CommandBuffer skyCommands = new() { name = "Sky" };

    /// <summary>
    /// Draws the sky behind all other objects. The camera's <see cref="Skybox"/> takes precedence over the scene's sky.
    /// </summary>
    public void DrawSkyBox(Camera camera)
    {
        FlushPassBuffer();
        Material? sky = camera.GetComponent<Skybox>() is { enabled: true, material: { } cameraSky }
            ? cameraSky
            : SceneLighting.skybox;
        if (!sky.Exists())
            return;
        skyCommands.DrawProcedural(Matrix4x4.identity, sky, 0, MeshTopology.Triangles, 3);
        skyCommands.ExecuteAndClear();
    }
}

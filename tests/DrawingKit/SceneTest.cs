using Engine;
using Engine.Rendering;

namespace EngineTests.Rendering;

/// <summary>
/// The base class for tests that draw scene objects. An orthographic camera at the origin looks along +z and sees an area of 2 by
/// 2 units.
/// </summary>
public abstract class SceneTest : DrawingTest
{
    protected const int Size = 16;

    protected readonly RenderContext Context = new();
    protected readonly Camera Camera;

    protected SceneTest()
    {
        Camera = new SceneObject("Camera").AddComponent<Camera>();
        Camera.orthographic = true;
        Camera.orthographicSize = 1f;
        Camera.nearClipPlane = 0.1f;
        Camera.farClipPlane = 100f;
        Camera.targetTexture = CreateCanvas(Size);
    }

    public override void Dispose()
    {
        RenderTargets.CameraTarget = null;
        base.Dispose();
    }

    /// <summary>Adds a square that faces the camera. By default it fills the image.</summary>
    protected static MeshRenderer AddSquare(Material material, float distance = 5f, float x = 0f, float size = 1f)
    {
        var o = new SceneObject("Square");
        o.transform.position = new(x, 0f, distance);
        o.transform.localScale = Vector3.one * size;
        o.AddComponent<MeshFilter>().sharedMesh = Shapes.Quad;
        MeshRenderer renderer = o.AddComponent<MeshRenderer>();
        renderer.sharedMaterial = material;
        return renderer;
    }

    /// <summary>
    /// Creates a material of a single color. Its pass has the given LightMode tag; <paramref name="directives"/> adds
    /// directives to the pass.
    /// </summary>
    protected static Material CreateColorMaterial(Color color, string lightMode = "UniversalForward", string directives = "") =>
        WithColor(CreateMaterial(TestShaders.WithDirectives($"@tag LightMode {lightMode}\n{directives}")), color);

    protected static Material WithColor(Material material, Color color)
    {
        material.SetColor("_BaseColor", color);
        return material;
    }

    protected CullingResults Cull()
    {
        Assert.True(Camera.TryGetCullingParameters(out CullingParameters parameters));
        return Context.Cull(ref parameters);
    }

    protected DrawingSettings CreateDrawingSettings(
        string lightMode = "UniversalForward",
        SortingCriteria criteria = SortingCriteria.CommonOpaque
    ) => new(new(lightMode), new(Camera, criteria));

    /// <summary>
    /// Clears the camera's target, calls <paramref name="draw"/> and returns the color in the middle row of a column, by default
    /// the center.
    /// </summary>
    protected Color Draw(Action draw, int column = Size / 2)
    {
        Context.SetupCameraProperties(Camera);
        Run(commands =>
        {
            commands.SetRenderTarget(Camera.targetTexture);
            commands.ClearTargets(true, true, Color.black);
        });
        draw();
        return PixelOf(Camera.targetTexture!, column, Size / 2);
    }

    protected Color Draw(in DrawingSettings drawing, FilteringSettings? filtering = null, int column = Size / 2)
    {
        DrawingSettings settings = drawing;
        return Draw(() => Context.DrawSceneRenderers(Cull(), settings, filtering ?? FilteringSettings.defaultValue), column);
    }
}

using Engine;
using Engine.Rendering;
using EngineTests.Rendering;
using NimbraRenderer;

namespace PipelineTests;

/// <summary>
/// The base class for tests that render full frames. Each test has its own copy of the stored pipeline configuration. The window
/// is small, so the reference images are small, too.
/// </summary>
public abstract class PipelineTest : DrawingTest
{
    protected const int Width = 256;
    protected const int Height = 192;

    protected readonly NBRPRenderConfig config;
    protected readonly NimbraRenderPipelineAsset asset;
    readonly SphericalHarmonics previousAmbientProbe = SceneLighting.ambientProbe;

    protected PipelineTest()
    {
        config = CopyConfiguration("pipeline/Default.json");
        asset = new() { m_DefaultConfig = config, m_RendererConfigArray = [config] };
        GraphicsSettings.renderPipelineAsset = asset;
        Screen.Attach(window!);
        Resize(Width, Height);
    }

    public override void Dispose()
    {
        base.Dispose();
        GraphicsSettings.renderPipelineAsset = null;
        (SceneLighting.sun, SceneLighting.skybox, SceneLighting.ambientProbe) = (null, null, previousAmbientProbe);
    }

    /// <summary>Loads a stored configuration and copies its features, so that changes do not affect other tests.</summary>
    protected static NBRPRenderConfig CopyConfiguration(string path)
    {
        NBRPRenderConfig copy = Engine.Object.Instantiate(Resources.Load<NBRPRenderConfig>(path)!);
        copy.m_RendererFeatures = copy.m_RendererFeatures.ConvertAll(static feature =>
        {
            INBRPRenderFeature featureCopy = Engine.Object.Instantiate(feature!);
            featureCopy.name = feature!.name;
            return (INBRPRenderFeature?)featureCopy;
        });
        return copy;
    }

    /// <summary>Renders a frame with a delta time of 0, so that foliage and clouds are the same in every run.</summary>
    protected static void RenderFrame()
    {
        Engine.Frame.Run(0.0);
        CameraRendering.RenderFrame();
    }

    protected static Camera AddCamera(Vector3 from, Vector3 to)
    {
        Camera camera = new SceneObject("Camera").AddComponent<Camera>();
        camera.transform.position = from;
        camera.transform.LookAt(to);
        return camera;
    }

    /// <summary>Adds a global volume with a component whose settings all override the defaults.</summary>
    protected static T AddVolume<T>()
        where T : VolumeComponent => new SceneObject("Volume").AddComponent<Volume>().profile.Add<T>(overrides: true);

    /// <summary>Returns a cubemap with one color on all faces.</summary>
    protected static Cubemap CreateCubemap(Color color)
    {
        var cube = new Cubemap(1, GraphicsFormat.R8G8B8A8_UNorm);
        for (int face = 0; face < 6; face++)
            cube.SetPixels([color], (CubemapFace)face);
        return cube;
    }

    protected static Material CreateSkybox(Color color)
    {
        var sky = new Material(Shader.Find("Sky/Cube")!) { name = $"{color}" };
        sky.SetTexture("_Tex", CreateCubemap(color));
        return sky;
    }

    protected static Light AddSun(float height, float direction)
    {
        Light sun = new SceneObject("Sun").AddComponent<Light>();
        sun.type = LightType.Directional;
        sun.intensity = 2f;
        sun.shadows = LightShadows.Soft;
        sun.transform.rotation = Quaternion.Euler(height, direction, 0f);
        return sun;
    }

    protected static SceneObject AddBox(Vector3 position, Vector3 size, Color color)
    {
        var box = new SceneObject("Box");
        box.transform.position = position;
        box.transform.localScale = size;
        box.AddComponent<MeshFilter>().sharedMesh = Shapes.Box;
        box.AddComponent<MeshRenderer>().sharedMaterial = new(Shader.Find("Objects/Lit")!) { color = color };
        return box;
    }
}

using Engine;
using Engine.Rendering;
using EngineTests.Rendering;
using NimbraRenderer;
using PipelineTests;

namespace RenderFeaturesTests;

/// <summary>
/// The base class for tests of effects. It provides a camera with a black background and a volume profile, to which the test adds
/// settings.
/// </summary>
public abstract class EffectTest : PipelineTest
{
    protected readonly Camera camera;
    protected readonly PassList passes = new();
    protected readonly VolumeProfile profile;

    protected EffectTest()
    {
        config.m_RendererFeatures.Add(passes);
        camera = AddCamera(default, Vector3.forward);
        camera.clearFlags = CameraClearFlags.SolidColor;
        camera.backgroundColor = Color.black;
        camera.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        profile = new SceneObject("Volume").AddComponent<Volume>().profile;
        profile.Add<EdgeSmoothing>().enable.Override(false);
    }

    /// <summary>Returns the linear color of a pixel of the screen texture.</summary>
    protected static Color ScreenColor(int x = Width / 2, int y = Height / 2) => PixelOf(Device.Screen, x, y).linear;

    protected static SceneObject AddUnlitBox(Vector3 position, Vector3 size, Color color)
    {
        SceneObject box = AddBox(position, size, Color.white);
        box.GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Unlit")!) { color = color };
        return box;
    }

    /// <summary>
    /// Adds a white wall at the given distance, and a red transparent pane close to the camera in the left half of the image.
    /// </summary>
    protected static void AddWallAndPane(float distance)
    {
        AddUnlitBox(new(0f, 0f, distance), new(4f * distance, 4f * distance, 1f), Color.white);
        SceneObject pane = AddUnlitBox(new(-2f, 0f, 2f), new(4f, 4f, 0.1f), Color.red);
        Material glass = pane.GetComponent<Renderer>()!.sharedMaterial!;
        glass.renderQueue = 3000;
        glass.SetFloat("_ZWrite", 0f);
    }
}

/*
 * Renders the scene "Sample" from two viewpoints and compares each picture with its reference. One
 * frame of zero length runs first, so the scene is updated without its time advancing.
 */
using Engine;
using Engine.Rendering;

namespace EngineTests.Rendering;

public class SampleSceneTests : DrawingTest
{
    [Fact]
    public void LooksAsItDid()
    {
        SceneManager.LoadScene("Sample");
        Frame.Run(0.0);
        Camera camera = Camera.main!;
        var picture = new RenderTexture(192, 108, 24, GraphicsFormat.R8G8B8A8_SRGB);
        camera.targetTexture = picture;
        foreach (
            var (name, from, to) in ((string, Vector3, Vector3)[])
                [("Village", new(-22f, 5.2f, -36f), new(14f, 5f, 4f)), ("Lake", new(-60f, 22f, 40f), new(10f, 2f, 0f))]
        )
        {
            camera.transform.position = from;
            camera.transform.LookAt(to);
            camera.Render();
            // Both views share one texture, so each must be checked before the next render
            // overwrites it.
            Reference.Check(picture, name);
        }
    }
}

using Engine;
using Engine.Rendering;
using EngineTests.Rendering;
using NimbraRenderer;

namespace PipelineTests.Frame;

public class SampleSceneTests : PipelineTest
{
    // Another thread prepares the terrain tiles, so the frame in which they appear varies. Without tiles, the terrain is blended
    // directly and looks almost the same.
    public SampleSceneTests() => NimbraAdditionalCameraData.RenderTerrainWithRVT = false;

    public override void Dispose()
    {
        NimbraAdditionalCameraData.RenderTerrainWithRVT = true;
        base.Dispose();
    }

    [Fact]
    public void SampleSceneMatchesReferenceImages()
    {
        SceneManager.LoadScene("Sample");
        // The reflection probes are complete after seven frames.
        for (int frame = 0; frame < 7; frame++)
            Engine.Frame.Run(0.0);
        Camera camera = Camera.main!;
        foreach (
            var (name, from, to) in ((string, Vector3, Vector3)[])
                [("Village", new(-22f, 5.2f, -36f), new(14f, 5f, 4f)), ("Lake", new(-60f, 22f, 40f), new(10f, 2f, 0f))]
        )
        {
            camera.transform.position = from;
            camera.transform.LookAt(to);
            // The image is an average of several frames.
            for (int frame = 0; frame < 16; frame++)
                RenderFrame();
            Reference.Check(Device.Screen, name);
        }
    }
}

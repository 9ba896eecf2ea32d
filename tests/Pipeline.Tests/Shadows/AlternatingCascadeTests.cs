using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace PipelineTests.Shadows;

/// <summary>
/// Tests the mode in which the distant shadow cascades are updated in alternate frames. It reduces draw calls and must not change
/// the image of static objects.
/// </summary>
public class AlternatingCascadeTests : PipelineTest
{
    readonly RenderFeatureCSM feature;
    readonly Camera camera;
    readonly Light sun;

    public AlternatingCascadeTests()
    {
        feature = config.m_RendererFeatures.OfType<RenderFeatureCSM>().Single();
        feature.m_FarInTurn = true;
        sun = AddSun(50f, 40f);
        AddBox(new(0f, -0.5f, 50f), new(200f, 1f, 200f), Color.white);
        for (int i = 0; i < 12; i++)
            AddBox(new(i % 3 * 3f - 3f, 1f, 3f + i * i * 0.5f), new(1f, 2f, 1f), Color.red);
        camera = AddCamera(new(0f, 4f, -4f), new(0f, 0f, 12f));
    }

    [Fact]
    public void ImageMatchesFullCascadeUpdate()
    {
        Action[] changes =
        [
            () => { },
            () => camera.transform.position += new Vector3(0.2f, 0f, 0.3f),
            // A jump of the camera changes the position of every cascade.
            () => camera.transform.position += new Vector3(0f, 6f, -30f),
            () => Resize(Width + 32, Height),
        ];
        foreach (Action change in changes)
        {
            change();
            // After seven frames, each cascade has been updated.
            for (int i = 0; i < 7; i++)
                RenderFrame();
            byte[] alternatingPixels = ReadPixels();
            feature.m_FarInTurn = false;
            RenderFrame();
            byte[] fullPixels = ReadPixels();
            feature.m_FarInTurn = true;
            int differences = CountDifferences(fullPixels, alternatingPixels);
            Assert.True(
                differences < fullPixels.Length / 500,
                $"{differences} of {fullPixels.Length} color values differ from the image with all cascades updated."
            );
        }
    }

    /// <summary>If an object or the light moves, no shadow may stay at its previous position.</summary>
    [Fact]
    public void MovedObjectsLeaveNoOldShadows()
    {
        // A second camera at the same position updates all its cascades in every frame.
        asset.m_RendererConfigArray.Add(CopyConfiguration("pipeline/Default.json"));
        camera.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        Camera other = AddCamera(new(0f, 4f, -4f), new(0f, 0f, 12f));
        other.sceneObject.AddComponent<NimbraAdditionalCameraData>().renderConfigIndex = 1;
        (camera.targetTexture, other.targetTexture) = (CreateCanvas(Height), CreateCanvas(Height));
        SceneObject walker = AddBox(new(-3f, 1f, 12f), new(1f, 2f, 1f), Color.blue);
        SceneObject nearWalker = AddBox(new(-1.5f, 1f, 0.5f), new(0.5f, 2f, 0.5f), Color.blue);
        SceneObject tower = AddBox(new(4f, 4f, 16f), new(3f, 8f, 3f), Color.blue);
        for (int i = 0; i < 20; i++)
            RenderFrame();
        for (int i = 0; i < 10; i++)
        {
            // The tower is hidden and shown again.
            if (i is 3 or 7)
                tower.SetActive(i == 7);
            if (i == 0)
                sun.transform.Rotate(new(0f, 40f, 0f), Space.World);
            else
                walker.transform.position += new Vector3(0.4f, 0f, 0.1f);
            nearWalker.transform.position += new Vector3(0.2f, 0f, 0f);
            RenderFrame();
            int differences = CountDifferences(ReadPixels(camera.targetTexture), ReadPixels(other.targetTexture));
            Assert.True(
                differences < Height * Height / 200,
                $"{differences} color values differ between the two cameras in frame {i}."
            );
        }
    }

    [Fact]
    public void AlternatingUpdatesReduceDrawCalls()
    {
        int CountDrawCalls()
        {
            RenderFrame();
            Device.Present();
            return FrameStatistics.drawCalls;
        }
        // After 20 frames, no object counts as moving any more.
        for (int i = 0; i < 20; i++)
            CountDrawCalls();
        int alternatingDraws = CountDrawCalls();
        feature.m_FarInTurn = false;
        Assert.True(alternatingDraws < CountDrawCalls());
    }

    static int CountDifferences(byte[] a, byte[] b) => a.Zip(b).Count(static pair => Math.Abs(pair.First - pair.Second) > 12);

    static byte[] ReadPixels() => ReadPixels(Device.Screen);

    static byte[] ReadPixels(RenderTexture texture)
    {
        var texels = new byte[texture.width * texture.height * 4];
        var size = (texture.width, texture.height, 1);
        TextureStorage.Read(texture.Use(), GraphicsFormat.R8G8B8A8_UNorm, 0, default, size, texels);
        return texels;
    }
}

/*
 * Renders one sunlit scene with m_FarInTurn on and off and compares the results. The constructor
 * switches the flag on and builds the scene. One test then compares pixels after camera moves and
 * a resize, the other compares draw call counts. Both tests toggle the flag on the shared feature
 * between frames, so each result depends on the frames rendered before it.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace PipelineTests.Shadows;

/// <summary>Far shadows that are drawn one after the other: less is drawn, and what stands still is seen as ever.</summary>
public class CascadesInTurnTests : PipelineTest
{
    readonly RenderFeatureCSM feature;
    readonly Camera camera;

    public CascadesInTurnTests()
    {
        feature = config.m_RendererFeatures.OfType<RenderFeatureCSM>().Single();
        feature.m_FarInTurn = true;
        AddSun(50f, 40f);
        AddBox(new(0f, -0.5f, 50f), new(200f, 1f, 200f), Color.white);
        // The x positions cycle through -3, 0 and 3, while z grows with the square of i from 3 to
        // 63.5, so casters stand both near the camera and far away.
        for (int i = 0; i < 12; i++)
            AddBox(new(i % 3 * 3f - 3f, 1f, 3f + i * i * 0.5f), new(1f, 2f, 1f), Color.red);
        camera = AddCamera(new(0f, 4f, -4f), new(0f, 0f, 12f));
    }

    [Fact]
    public void ThePictureIsTheSameAsWithAllOfThem()
    {
        Action[] changes =
        [
            () => { },
            () => camera.transform.position += new Vector3(0.2f, 0f, 0.3f),
            // A jump: every cascade lies elsewhere.
            () => camera.transform.position += new Vector3(0f, 6f, -30f),
            () => Resize(Width + 32, Height),
        ];
        foreach (Action change in changes)
        {
            change();
            // By then each has had its turn.
            for (int i = 0; i < 4; i++)
                RenderFrame();
            RenderFrame();
            byte[] inTurn = Picture();
            // The reference is drawn from the same camera position, so only the flag can account
            // for a difference.
            feature.m_FarInTurn = false;
            RenderFrame();
            byte[] whole = Picture();
            feature.m_FarInTurn = true;
            // Counts single channel bytes, not pixels. A byte may deviate by up to 12, and fewer
            // than one in 500 may exceed that.
            int different = 0;
            for (int i = 0; i < whole.Length; i++)
                different += Math.Abs(whole[i] - inTurn[i]) > 12 ? 1 : 0;
            Assert.True(different < whole.Length / 500, $"{different} of {whole.Length} values differ");
        }
    }

    [Fact]
    public void FewerCastersAreDrawn()
    {
        int Draws()
        {
            RenderFrame();
            Device.Present();
            return FrameStatistics.drawCalls;
        }
        // The first frame has no earlier shadows to reuse, so it must cost as much as a frame with
        // the flag off, which the last assertion checks.
        int first = Draws();
        Assert.True(Draws() < first);
        feature.m_FarInTurn = false;
        Assert.Equal(first, Draws());
    }

    static byte[] Picture()
    {
        var texels = new byte[Device.Screen.width * Device.Screen.height * 4];
        var size = (Device.Screen.width, Device.Screen.height, 1);
        TextureStorage.Read(Device.Screen.Use(), GraphicsFormat.R8G8B8A8_UNorm, 0, default, size, texels);
        return texels;
    }
}

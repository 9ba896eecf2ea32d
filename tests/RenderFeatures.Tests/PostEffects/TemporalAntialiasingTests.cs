using Engine;
using Engine.Rendering;
using EngineTests.Rendering;
using NimbraRenderer;

namespace RenderFeaturesTests.PostEffects;

/// <summary>Tests temporal anti-aliasing: thin objects must not flicker, and moving objects must not leave trails.</summary>
public class TemporalAntialiasingTests : EffectTest
{
    const float Distance = 10f;

    readonly float pixelSize;

    public TemporalAntialiasingTests()
    {
        profile.Add<TAA>().EnableParameter.Override(true);
        pixelSize = 2f * Distance * MathF.Tan(camera.fieldOfView * 0.5f * Mathf.Deg2Rad) / Height;
    }

    /// <summary>The camera moves past a bar that is a third of a pixel wide.</summary>
    /// <param name="originDistance">The distance of the whole scene from the world origin.</param>
    [Theory]
    [InlineData(0f)]
    [InlineData(4000f)]
    public void ThinBarDoesNotFlicker(float originDistance)
    {
        AddUnlitBox(new(originDistance, 0f, Distance), new(pixelSize / 3f, 6f, 0.01f), Color.white);
        AddUnlitBox(new(originDistance, 0f, Distance + 0.3f), new(40f, 20f, 0.1f), Color.black);
        var brightness = new List<float>();
        for (int frame = 0; frame < 90; frame++)
        {
            camera.transform.position = new(originDistance + frame * pixelSize * 0.13f, 0f, 0f);
            RenderFrame();
            if (frame < 30)
                continue;
            // Sum up the brightness around the position of the bar.
            int column = Width / 2 - (int)MathF.Round(frame * 0.13f);
            float sum = 0f;
            for (int x = -3; x <= 3; x++)
                sum += ScreenColor(column + x).g;
            brightness.Add(sum);
        }
        float average = brightness.Average();
        float maxChange = 0f;
        for (int i = 1; i < brightness.Count; i++)
            maxChange = MathF.Max(maxChange, MathF.Abs(brightness[i] - brightness[i - 1]));
        // In a single frame, the bar has either its full brightness or none.
        Assert.InRange(average, 0.1f, 0.4f);
        Assert.True(brightness.Min() > 0.04f, $"The bar almost disappears: its brightness drops to {brightness.Min()}.");
        Assert.True(
            maxChange < 0.1f,
            $"The bar flickers: its brightness changes by {maxChange} between frames, with an average of {average}."
        );
    }

    [Theory]
    [InlineData(NBRPRenderTargetFormat.RGBA16f)]
    [InlineData(NBRPRenderTargetFormat.R11G11B10)]
    public void MovingObjectLeavesNoTrail(NBRPRenderTargetFormat format)
    {
        config.m_RenderFormat = format;
        SceneObject box = AddUnlitBox(default, Vector3.one * (pixelSize * 20f), Color.white);
        for (int frame = 0; frame < 30; frame++)
        {
            box.transform.position = new((frame - 15) * pixelSize * 4f, 0f, Distance);
            RenderFrame();
            int edge = Width / 2 + (frame - 15) * 4 - 12;
            if (frame < 5)
                continue;
            Assert.True(ScreenColor(edge + 12).g > 0.9f, "The moving box itself is blurred.");
            for (int x = 3; x < 20; x++)
                Assert.True(
                    ScreenColor(edge - x).g < 0.02f,
                    $"A trail with the brightness {ScreenColor(edge - x).g} remains {x} pixels behind the box."
                );
        }
    }

    /// <summary>A red box moves in front of a pattern of dark and bright bars.</summary>
    [Fact]
    public void ColoredObjectLeavesNoTint()
    {
        AddBars(4f);
        SceneObject box = AddUnlitBox(default, Vector3.one * (pixelSize * 20f), Color.red);
        for (int frame = 0; frame < 20; frame++)
        {
            box.transform.position = new((frame - 10) * pixelSize * 4f, 0f, Distance - 1f);
            RenderFrame();
        }
        for (int x = Width / 2 - 20; x < Width / 2 + 10; x++)
            Assert.True(
                ScreenColor(x).r - ScreenColor(x).g < 0.05f,
                $"A red trail with the brightness {ScreenColor(x).r - ScreenColor(x).g} remains in column {x}."
            );
    }

    /// <summary>
    /// A box covers the same pixels in every second frame, like a leaf that swings in the wind at five frames per second.
    /// </summary>
    [Fact]
    public void SwingingObjectLeavesNoTrail()
    {
        SceneObject box = AddUnlitBox(new(0f, 0f, Distance), Vector3.one * (pixelSize * 20f), Color.green);
        for (int frame = 0; frame < 40; frame++)
        {
            box.SetActive(frame % 2 == 0);
            Frame.Run(0.2);
            CameraRendering.RenderFrame();
            float brightness = ScreenColor().g;
            Assert.True(
                box.activeSelf ? brightness > 0.98f : brightness < 0.02f,
                $"Frame {frame} shows a trail of the previous frame: the brightness is {brightness}."
            );
        }
    }

    /// <summary>The history is reprojected a hundred times, by a hundredth of a pixel each time.</summary>
    [Fact]
    public void SlowCameraKeepsSharpness()
    {
        AddBars(1f);
        for (int frame = 0; frame < 100; frame++)
        {
            camera.transform.position = new(frame * pixelSize * 0.01f, 0f, 0f);
            RenderFrame();
        }
        float contrast = MathF.Abs(ScreenColor().g - ScreenColor(Width / 2 + 1).g);
        Assert.True(contrast > 0.26f, $"The image is blurred: only the contrast {contrast} remains.");
    }

    /// <summary>The camera moves past thin objects in front of a bright background, such as leaves in front of the sky.</summary>
    [Fact]
    public void ThinObjectsLeaveNoTrail()
    {
        camera.backgroundColor = Color.white;
        for (int i = 0; i < 40; i++)
            AddUnlitBox(new(-i * pixelSize * 2.3f, 0f, Distance), new(pixelSize, 6f, 0.01f), Color.black);
        for (int frame = 0; frame < 30; frame++)
        {
            camera.transform.position = new(frame * pixelSize * 1.7f, 0f, 0f);
            RenderFrame();
        }
        for (int x = Width / 2 - 45; x < Width / 2; x++)
            Assert.True(ScreenColor(x).g > 0.98f, $"A dark trail of {1f - ScreenColor(x).g} remains in column {x}.");
    }

    /// <summary>
    /// The wall has red bars on its front and white bars on its back. The camera jumps from the front to the back.
    /// </summary>
    [Fact]
    public void CameraJumpDiscardsHistory()
    {
        AddUnlitBox(new(0f, 0f, Distance + 0.25f), new(40f, 20f, 0.1f), Color.black);
        for (int i = -20; i <= 20; i++)
        {
            AddUnlitBox(new(i * pixelSize * 3f, 0f, Distance), new(pixelSize * 1.5f, 6f, 0.01f), Color.red);
            AddUnlitBox(new(i * pixelSize * 3f, 0f, Distance + 0.5f), new(pixelSize * 1.5f, 6f, 0.01f), Color.white);
        }
        for (int frame = 0; frame < 10; frame++)
            RenderFrame();
        Assert.Equal(0f, ScreenColor().g, 0.01f);
        camera.transform.position = new(0f, 0f, 2f * Distance + 0.5f);
        camera.transform.eulerAngles = new(0f, 180f, 0f);
        RenderFrame();
        for (int x = Width / 2 - 30; x < Width / 2 + 30; x++)
            Assert.Equal(ScreenColor(x).r, ScreenColor(x).g, 0.01f);
    }

    /// <summary>
    /// Objects such as raindrops are excluded from temporal anti-aliasing, because they would disappear in the average of several
    /// frames.
    /// </summary>
    [Fact]
    public void ExcludedObjectsAreFullyVisible()
    {
        SceneObject drop = AddUnlitBox(default, Vector3.one * (pixelSize * 6f), Color.white);
        Material dropMaterial = CreateMaterial(TestShaders.WithDirectives("@tag LightMode Fleeting"));
        dropMaterial.renderQueue = 3000;
        drop.GetComponent<Renderer>()!.sharedMaterial = dropMaterial;
        for (int frame = 0; frame < 8; frame++)
        {
            int column = frame * 37 % 80 - 40;
            drop.transform.position = new(column * pixelSize, 0f, Distance);
            RenderFrame();
            Assert.Equal(1f, ScreenColor(Width / 2 + column).g, 0.01f);
        }
    }

    /// <summary>The history is discarded when the effect is disabled, and each camera has a separate history.</summary>
    [Fact]
    public void HistoryIsSeparateAndEndsWithEffect()
    {
        camera.backgroundColor = Color.white;
        var texture = new RenderTexture(Width, Height, 24, GraphicsFormat.R8G8B8A8_SRGB);
        Camera darkCamera = AddCamera(default, Vector3.forward);
        darkCamera.clearFlags = CameraClearFlags.SolidColor;
        darkCamera.backgroundColor = Color.black;
        darkCamera.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        darkCamera.targetTexture = texture;
        for (int frame = 0; frame < 3; frame++)
            RenderFrame();
        Assert.Equal(1f, ScreenColor().g, 0.01f);
        Assert.Equal(0f, PixelOf(texture, 20, 20).g, 0.001f);
        profile.Add<TAA>().EnableParameter.Override(false);
        RenderFrame();
        camera.backgroundColor = Color.black;
        profile.Add<TAA>().EnableParameter.Override(true);
        RenderFrame();
        Assert.Equal(0f, ScreenColor().g, 0.001f);
        darkCamera.targetTexture = null;
    }

    /// <summary>Adds white bars in front of a black wall. The gaps are as wide as the bars.</summary>
    void AddBars(float barWidth)
    {
        AddUnlitBox(new(0f, 0f, Distance + 0.5f), new(40f, 20f, 0.1f), Color.black);
        for (int i = -10; i <= 10; i++)
            AddUnlitBox(new(i * pixelSize * barWidth * 2f, 0f, Distance), new(pixelSize * barWidth, 6f, 0.01f), Color.white);
    }
}

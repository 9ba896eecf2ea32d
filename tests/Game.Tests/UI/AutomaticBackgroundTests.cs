/*
 * Checks that a 1920 x 1080 background is scaled up just enough to cover the canvas when the
 * window is resized, when the object is reactivated and when one axis is chosen explicitly.
 */
using Engine;
using Engine.UI;
using EngineTests.Rendering;

namespace GameTests;

public sealed class AutomaticBackgroundTests : DrawingTest
{
    /// <summary>
    /// At 960 x 720 the window ratios are 0.5 and 0.6667. Relative to the smaller one, the width
    /// needs 1 and the height 0.6667 / 0.5 = 1.3333, which is also the covering scale.
    /// </summary>
    [Theory]
    [InlineData(2400, 1080, 1.25f, 1.25f, 1f)]
    [InlineData(960, 720, 1.3333334f, 1f, 1.3333334f)]
    public void BackgroundCoversScreenAfterResize(
        int width,
        int height,
        float coverScale,
        float horizontalScale,
        float verticalScale
    )
    {
        Screen.Attach(window!);
        Resize(1920, 1080);
        new SceneObject("Canvas").AddComponent<Canvas>();
        Image background = new SceneObject("Background").AddComponent<Image>();
        background.rectTransform.sizeDelta = new(1920f, 1080f);
        AutomaticBackground scaler = background.sceneObject.AddComponent<AutomaticBackground>();
        Frame.Run(0.0);
        Assert.Equal(1f, CurrentScale());
        Resize(width, height);
        Assert.Equal(coverScale, CurrentScale(), 4);
        // The window changes while the object is inactive, so activation itself has to recalculate
        // the scale.
        background.sceneObject.SetActive(false);
        Resize(1920, 1080);
        background.sceneObject.SetActive(true);
        Assert.Equal(1f, CurrentScale());
        Resize(width, height);
        scaler.SetHorizontal();
        Assert.Equal(horizontalScale, CurrentScale(), 4);
        scaler.SetVertical();
        Assert.Equal(verticalScale, CurrentScale(), 4);

        float CurrentScale() => background.transform.localScale.x;
    }
}

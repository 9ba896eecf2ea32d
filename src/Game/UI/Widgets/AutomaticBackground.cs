using Engine;
using Engine.UI;

/// <summary>
/// Scales a background so that it covers the screen, or only its width or height. The scale is updated when the size of the
/// window changes.
/// </summary>
[ScriptApi]
public sealed class AutomaticBackground : Component
{
    public enum Adaptive
    {
        FullScreen = 0,
        Horizontal = 1,
        Vertical = 2,
    }

    /// <summary>The resolution for which the UI was designed. This area is always fully visible.</summary>
    public Vector2 _BaseScreen = new(1920f, 1080f);

    public Adaptive CurAdaptive;

    public override void OnEnable()
    {
        Screen.SizeChanged += SetAutoSize;
        // The size of the window may have changed while the component was disabled.
        SetAutoSize();
    }

    public override void OnDisable() => Screen.SizeChanged -= SetAutoSize;

    public override void Start() => SetAutoSize();

    public void SetAutoSize()
    {
        if (transform is not RectTransform { rect: { width: > 0f, height: > 0f } rect })
            return;
        float unitsPerPixel = MathF.Max(_BaseScreen.x / Screen.width, _BaseScreen.y / Screen.height);
        float scaleX = Screen.width * unitsPerPixel / rect.width;
        float scaleY = Screen.height * unitsPerPixel / rect.height;
        float scale = CurAdaptive switch
        {
            Adaptive.Horizontal => scaleX,
            Adaptive.Vertical => scaleY,
            _ => MathF.Max(scaleX, scaleY),
        };
        transform.localScale = new(scale, scale, 1f);
    }

    public void SetFullScreen() => SetMode(Adaptive.FullScreen);

    public void SetHorizontal() => SetMode(Adaptive.Horizontal);

    public void SetVertical() => SetMode(Adaptive.Vertical);

    void SetMode(Adaptive mode)
    {
        CurAdaptive = mode;
        SetAutoSize();
    }
}

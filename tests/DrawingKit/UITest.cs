using Engine;
using Engine.Events;
using Engine.Rendering;
using Engine.UI;
using EngineTests.Rendering;

namespace EngineTests.UI;

/// <summary>
/// The base class for tests that draw user interfaces. The canvas covers the window; one unit is one pixel, and (0, 0) is the
/// center.
/// </summary>
public abstract class UITest : DrawingTest
{
    protected const int Width = 256;
    protected const int Height = 192;

    protected readonly Canvas canvas;

    protected UITest()
    {
        Screen.Attach(window!);
        Resize(Width, Height);
        Frame.Rendering.Add(CameraRendering.RenderFrame);
        Frame.Rendering.Add(ClearWindow);
        canvas = new SceneObject("Canvas").AddComponent<Canvas>();
        canvas.referenceSize = Vector2.zero;
        InputSimulator.Begin();
    }

    public override void Dispose()
    {
        base.Dispose();
        Frame.Rendering.Remove(CameraRendering.RenderFrame);
        Frame.Rendering.Remove(ClearWindow);
    }

    /// <summary>Adds a new element to a parent, by default the canvas.</summary>
    protected T Add<T>(float x, float y, float width, float height, Component? parent = null)
        where T : UIComponent
    {
        T element = new SceneObject(typeof(T).Name).AddComponent<T>();
        element.rectTransform.SetParent((parent ?? canvas).transform, worldPositionStays: false);
        element.rectTransform.sizeDelta = new(width, height);
        element.rectTransform.anchoredPosition = new(x, y);
        return element;
    }

    /// <summary>Clicks at a position in canvas coordinates.</summary>
    protected static void Click(float x, float y, int button = 0) => InputSimulator.Click(x + Width / 2, y + Height / 2, button);

    /// <summary>Drags the pointer between two positions in canvas coordinates.</summary>
    protected static void Drag(float x, float y, float toX, float toY) =>
        InputSimulator.Drag(x + Width / 2, y + Height / 2, toX + Width / 2, toY + Height / 2);

    /// <summary>Returns the elements at a position in canvas coordinates that receive pointer events, frontmost first.</summary>
    protected static Graphic?[] Hits(float x, float y) =>
        [.. EventSystem.current.RaycastAll(new(x + Width / 2, y + Height / 2)).Select(hit => hit.element)];

    /// <summary>Draws a frame on a background of a single color and returns the screen texture.</summary>
    protected static RenderTexture DrawFrame()
    {
        Frame.Run(0.0);
        return Device.Screen;
    }

    /// <summary>Draws a frame and returns the color at a position in canvas coordinates, rounded to two decimal places.</summary>
    protected static Color ColorAt(int x, int y)
    {
        Color pixel = PixelOf(DrawFrame(), x + Width / 2, y + Height / 2);
        return new(MathF.Round(pixel.r, 2), MathF.Round(pixel.g, 2), MathF.Round(pixel.b, 2));
    }

    static void ClearWindow() =>
        Run(commands =>
        {
            commands.SetRenderTarget(RenderTargetId.CameraTarget);
            commands.ClearTargets(depth: true, color: true, new Color(0.12f, 0.14f, 0.2f).linear);
        });
}

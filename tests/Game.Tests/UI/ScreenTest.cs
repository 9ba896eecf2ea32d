/*
 * Prepares a window, a canvas and the frame's rendering steps for tests of screens, and offers
 * helpers that place elements and act as the player. The constructor adds two steps to the static
 * Frame.Rendering list, which outlives a test, so Dispose has to remove both. Helpers take
 * positions relative to the middle of the canvas.
 */
using Engine;
using Engine.Rendering;
using Engine.UI;
using EngineTests;
using EngineTests.Rendering;

namespace GameTests;

/// <summary>Base of tests of screens: a canvas over a window of 320 x 180, one unit a pixel, (0, 0) in its middle.</summary>
public abstract class ScreenTest : DrawingTest
{
    protected const int Width = 320;
    protected const int Height = 180;

    protected readonly Canvas canvas;

    protected ScreenTest()
    {
        Screen.Attach(window!);
        Screen.SetResolution(Width, Height, fullScreen: false);
        window!.PollEvents();
        Frame.Rendering.Add(CameraRendering.RenderFrame);
        Frame.Rendering.Add(ClearWindow);
        canvas = new SceneObject("Canvas").AddComponent<Canvas>();
        canvas.referenceSize = Vector2.zero;
        Person.Begin();
    }

    public override void Dispose()
    {
        base.Dispose();
        Frame.Rendering.Remove(CameraRendering.RenderFrame);
        Frame.Rendering.Remove(ClearWindow);
    }

    /// <summary>
    /// Without a parent the element goes onto the canvas. The parent is set first, because size and
    /// anchored position are then applied relative to it.
    /// </summary>
    protected T Add<T>(float x, float y, float width, float height, Component? parent = null)
        where T : UIComponent
    {
        T element = new SceneObject(typeof(T).Name).AddComponent<T>();
        element.rectTransform.SetParent((parent ?? canvas).transform, worldPositionStays: false);
        element.rectTransform.sizeDelta = new(width, height);
        element.rectTransform.anchoredPosition = new(x, y);
        return element;
    }

    /// <summary>Clicks at a point of the canvas.</summary>
    protected static void Click(float x, float y, int button = 0) => Person.Click(x + Width / 2, y + Height / 2, button);

    /// <summary>
    /// Like Click, this shifts canvas points by half the window size to get window points: (-50, 0)
    /// becomes (110, 90).
    /// </summary>
    protected static void Pull(float x, float y, float toX, float toY) =>
        Person.Pull(x + Width / 2, y + Height / 2, toX + Width / 2, toY + Height / 2);

    static void ClearWindow() =>
        Run(commands =>
        {
            commands.SetRenderTarget(RenderTargetId.CameraTarget);
            commands.ClearTargets(depth: true, color: true, new Color(0.1f, 0.15f, 0.3f).linear);
        });
}

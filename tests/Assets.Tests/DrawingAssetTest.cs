using Engine.Platform;
using Engine.Rendering;
using SDL;

namespace Assets.Tests;

/// <summary>
/// Base of tests that load what lies on the graphics device. One offscreen device serves them all and stays until the process
/// ends, because textures that a test has dropped are freed at any later time.
/// </summary>
public abstract unsafe class DrawingAssetTest : AssetTest
{
    static Window? window;

    protected DrawingAssetTest()
    {
        if (window is null)
        {
            window = new Window("test", 64, 64, offscreen: true);
            Device.Start(window);
        }
        else
            window.MakeCurrent();
    }

    public override void Dispose()
    {
        base.Dispose();
        // The next test may run on another thread.
        SDL3.SDL_GL_MakeCurrent(SDL3.SDL_GL_GetCurrentWindow(), null);
    }
}

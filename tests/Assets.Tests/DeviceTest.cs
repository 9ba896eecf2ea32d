using Engine.Platform;
using Engine.Rendering;
using SDL;

namespace Assets.Tests;

/// <summary>
/// Base of tests whose assets need a device. One serves them all: what a test leaves behind is given back to it later.
/// </summary>
public abstract unsafe class DeviceTest : AssetTest
{
    static Window? window;

    protected DeviceTest()
    {
        if (window is null)
            Device.Start(window = new("test", 64, 64, offscreen: true));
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

using Engine.Platform;
using Engine.Rendering;
using SDL;

namespace Assets.Tests;

/// <summary>
/// The base class for tests whose assets need a graphics device. All tests share one device, which may free the objects of a
/// test only during later tests.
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

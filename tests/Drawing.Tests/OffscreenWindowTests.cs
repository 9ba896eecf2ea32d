/*
 * Opens an offscreen window, attaches it to the screen, and checks its size, its OpenGL version
 * and a cleared pixel before presenting a frame.
 */
using Engine;
using Engine.Platform;
using Silk.NET.OpenGL;

namespace EngineTests.Platform;

public sealed class OffscreenWindowTests
{
    [Fact]
    public void OffscreenWindowRendersWithoutDisplay()
    {
        using var window = new Window("test", 640, 480, offscreen: true);
        Screen.Attach(window);
        using var gl = GL.GetApi(window.GetProcAddress);
        Assert.Equal((640, 480), (window.Width, window.Height));
        // Version 4.5 gives 4 * 10 + 5 = 45.
        Assert.True(gl.GetInteger(GetPName.MajorVersion) * 10 + gl.GetInteger(GetPName.MinorVersion) >= 45);

        gl.ClearColor(1f, 0.5f, 0f, 1f);
        gl.Clear(ClearBufferMask.ColorBufferBit);
        Span<byte> pixel = stackalloc byte[4];
        gl.ReadPixels(10, 10, 1, 1, PixelFormat.Rgba, PixelType.UnsignedByte, pixel);
        // Green is 0.5 * 255 = 127.5, rounded to 128.
        Assert.Equal([255, 128, 0, 255], pixel.ToArray());
        window.Present();
        window.ShowFrame();
        Assert.NotEqual("", DeviceInfo.graphicsDeviceName);
    }
}

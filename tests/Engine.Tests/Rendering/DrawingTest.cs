using Engine;
using Engine.Platform;
using Engine.Rendering;
using SDL;

namespace EngineTests.Rendering;

/// <summary>
/// Base of tests that draw: one offscreen device serves them all. A test that makes the driver complain fails.
/// </summary>
public abstract unsafe class DrawingTest : EngineTest
{
    static Window? window;

    readonly int complaints;

    protected DrawingTest()
    {
        if (window is null)
        {
            window = new Window("test", 256, 256, offscreen: true);
            Device.Start(window);
        }
        else
            window.MakeCurrent();
        complaints = DebugOutput.Complaints;
    }

    public override void Dispose()
    {
        Device.Present();
        base.Dispose();
        // The next test may run on another thread.
        SDL3.SDL_GL_MakeCurrent(SDL3.SDL_GL_GetCurrentWindow(), null);
        Assert.Equal(complaints, DebugOutput.Complaints);
    }

    /// <summary>A picture to draw into, cleared.</summary>
    protected static RenderTexture Canvas(int size = 64, GraphicsFormat format = GraphicsFormat.R8G8B8A8_UNorm, int depth = 24)
    {
        var canvas = new RenderTexture(size, size, depth, format);
        Run(commands =>
        {
            commands.SetRenderTarget(canvas);
            commands.ClearTargets(true, true, Color.black);
        });
        return canvas;
    }

    protected static void Run(Action<CommandBuffer> record)
    {
        var commands = CommandBufferPool.Get();
        record(commands);
        Graphics.ExecuteCommandBuffer(commands);
        CommandBufferPool.Release(commands);
    }

    /// <summary>A shader of the test's own, written in the test.</summary>
    protected static Material MaterialOf(string text)
    {
        string name = "Test" + Guid.NewGuid().ToString("N");
        ShaderFiles.Add(name + ".shader", text);
        return new Material(Shader.Find(name)!);
    }

    protected static ComputeShader ComputeOf(string text)
    {
        string name = "Test" + Guid.NewGuid().ToString("N");
        ShaderFiles.Add(name + ".compute", text);
        return ComputeShader.Find(name)!;
    }

    protected static Color PixelOf(Texture texture, int x, int y)
    {
        var copy = new Texture2D(texture.width, texture.height, GraphicsFormat.R32G32B32A32_SFloat);
        RenderTexture.active = (RenderTexture)texture;
        copy.ReadPixels(new(x, y, 1, 1));
        RenderTexture.active = null;
        return copy.GetPixel(0, 0);
    }
}

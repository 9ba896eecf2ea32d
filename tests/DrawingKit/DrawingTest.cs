using Engine;
using Engine.Platform;
using Engine.Rendering;
using SDL;

namespace EngineTests.Rendering;

/// <summary>
/// The base class for tests that draw. All tests share one offscreen GPU context. Warnings of the graphics driver are logged, so
/// they fail the test.
/// </summary>
public abstract unsafe class DrawingTest : EngineTest
{
    protected static Window? window;

    protected DrawingTest()
    {
        if (window is null)
        {
            window = new Window("test", 256, 256, offscreen: true);
            Device.Start(window);
        }
        else
            window.MakeCurrent();
        Globals.SetViewProjection(Matrix4x4.identity, Matrix4x4.identity);
    }

    public override void Dispose()
    {
        Device.Present();
        base.Dispose();
        // The next test may run on another thread, so release the context from this one.
        SDL3.SDL_GL_MakeCurrent(SDL3.SDL_GL_GetCurrentWindow(), null);
    }

    /// <summary>Creates a render target and clears it to black.</summary>
    protected static RenderTexture CreateCanvas(
        int size = 64,
        GraphicsFormat format = GraphicsFormat.R8G8B8A8_UNorm,
        int depth = 24
    )
    {
        var canvas = new RenderTexture(size, size, depth, format);
        Run(commands =>
        {
            commands.SetRenderTarget(canvas);
            commands.ClearTargets(true, true, Color.black);
        });
        return canvas;
    }

    /// <summary>Resizes the window as a user does who drags its edge.</summary>
    protected static void Resize(int width, int height)
    {
        Screen.SetResolution(width, height, fullScreen: false);
        window!.PollEvents();
        Device.Present();
    }

    protected static void Run(Action<CommandBuffer> record)
    {
        CommandBuffer commands = CommandBufferPool.Get();
        record(commands);
        Graphics.ExecuteCommandBuffer(commands);
        CommandBufferPool.Release(commands);
    }

    protected static Material CreateMaterial(string source) =>
        new(Shader.Parse("Test.shader", ShaderFiles.SplitLines("Test.shader", source)));

    protected static ComputeShader CreateComputeShader(string source) =>
        ComputeShader.Parse("Test.compute", ShaderFiles.SplitLines("Test.compute", source))!;

    /// <summary>Draws a triangle that covers the whole canvas with a shader from <see cref="TestShaders.Full"/>.</summary>
    protected static void Fill(RenderTexture canvas, Material material, MaterialPropertyBlock? properties = null) =>
        Run(commands =>
        {
            commands.SetRenderTarget(canvas);
            commands.DrawProcedural(Matrix4x4.identity, material, 0, MeshTopology.Triangles, 3, 1, properties);
        });

    protected static Color PixelOf(Texture texture, int x, int y) => Read(texture, new(x, y, 1f, 1f))[0];

    /// <summary>Returns all pixels of a texture, row by row from the bottom.</summary>
    protected static Color[] PixelsOf(Texture texture) => Read(texture, new(0f, 0f, texture.width, texture.height));

    static Color[] Read(Texture texture, Rect area)
    {
        var copy = new Texture2D((int)area.width, (int)area.height, GraphicsFormat.R32G32B32A32_SFloat);
        RenderTexture.active = (RenderTexture)texture;
        copy.ReadPixels(area);
        RenderTexture.active = null;
        return copy.GetPixels();
    }
}

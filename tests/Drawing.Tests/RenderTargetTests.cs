/*
 * Checks what render targets contain after clears, load and store actions, multiple outputs, depth
 * sampling, multisampling and the copy to the window. The tests record commands with Run and read
 * the pixels back afterwards; some also drive the frame through Device and CameraRendering, where
 * the order of drawing, presenting and rendering decides the result. The last two tests cover the
 * lifetime of textures: the pool of temporary ones and a cubemap render that fails.
 * RenderTargets.FillUndefined is static, so the test that changes it restores it.
 */
using Engine;
using Engine.Rendering;
using Silk.NET.OpenGL;
using Tests;
using static EngineTests.Rendering.TestShaders;

namespace EngineTests.Rendering;

public class RenderTargetTests : DrawingTest
{
    [Fact]
    public void LoadAndStoreActionsControlAttachmentContents()
    {
        Material material = CreateMaterial(WithDirectives("@depth off"));
        RenderTexture canvas = CreateCanvas(32, depth: 0);
        // The quad covers only the middle half of the canvas, so pixel (1, 1) shows what the load
        // and store actions did to the green from before. Switching to the camera target ends the
        // use of the canvas, so that the store action takes effect before the pixel is read.
        Color CornerColor(LoadAction load, StoreAction store)
        {
            Run(commands =>
            {
                commands.SetRenderTarget(canvas);
                commands.ClearTargets(false, true, Color.green);
                commands.SetRenderTarget(canvas, load, store);
                commands.DrawMesh(Shapes.Quad, Matrix4x4.Scale(Vector3.one * 0.5f), material);
                commands.SetRenderTarget(RenderTargetId.CameraTarget);
            });
            return PixelOf(canvas, 1, 1);
        }
        Assert.Equal(Color.green, CornerColor(LoadAction.Load, StoreAction.Store));
        Assert.Equal(Color.clear, CornerColor(LoadAction.Clear, StoreAction.Store));
        // Undefined contents must not be used. Debug builds fill them with a bright color to reveal such errors.
        bool previousValue = RenderTargets.FillUndefined;
        RenderTargets.FillUndefined = true;
        var undefinedColor = new Color(1f, 0f, 0.8f);
        // Either action alone makes the contents undefined: DontCare on load drops the old green,
        // and DontCare on store drops the result. The comparison uses bytes because 0.8 may be
        // rounded in the canvas.
        Assert.Equal(undefinedColor.ToRgba32(), CornerColor(LoadAction.DontCare, StoreAction.Store).ToRgba32());
        Assert.Equal(undefinedColor.ToRgba32(), CornerColor(LoadAction.Load, StoreAction.DontCare).ToRgba32());
        RenderTargets.FillUndefined = previousValue;
    }

    [Fact]
    public void ScreenIsClearedToBlackWithoutCamera()
    {
        static Color ScreenColor() => PixelOf(Device.Screen, 1, 1);
        static void Draw() =>
            Run(commands =>
            {
                commands.SetRenderTarget(Device.Screen);
                commands.ClearTargets(true, true, Color.green);
            });
        Draw();
        // Present ends the frame, so the green belongs to an earlier frame when RenderFrame runs.
        // Below, there is no Present between Draw and RenderFrame.
        Device.Present();
        Assert.Equal(Color.green, ScreenColor());
        CameraRendering.RenderFrame();
        Assert.Equal(Color.black, ScreenColor());
        // Contents that were drawn in the same frame are kept.
        Draw();
        CameraRendering.RenderFrame();
        Assert.Equal(Color.green, ScreenColor());
    }

    [Fact]
    public void ClearIgnoresMasksOfPreviousDraw()
    {
        // This material writes no color, depth or stencil. Its draw is there only to leave these
        // masks set, since OpenGL applies write masks to clears too.
        Material maskedMaterial = CreateMaterial(WithDirectives("@colormask 0\n@depth Never keep\n@stencil ref=1 write=0"));
        RenderTexture integerTarget = CreateCanvas(32, GraphicsFormat.R8G8B8A8_UInt, depth: 0);
        RenderTexture canvas = CreateCanvas(32);
        Run(commands =>
        {
            commands.SetRenderTarget(
                new TargetBinding(
                    [canvas, integerTarget],
                    [LoadAction.Load, LoadAction.Load],
                    [StoreAction.Store, StoreAction.Store],
                    canvas,
                    LoadAction.Load,
                    StoreAction.Store
                )
            );
            commands.DrawMesh(Shapes.Quad, Matrix4x4.identity, maskedMaterial);
            // The clear must ignore the scissor rectangle, while the squares must respect it.
            // Pixel (30, 30) therefore shows the clear color and pixel (2, 2) the white square.
            commands.EnableScissorRect(new(0f, 0f, 4f, 4f));
            // The depth of 0.25 lies between the two squares: z = -0.4 becomes (-0.4 + 1) / 2 =
            // 0.3 and fails, z = -0.6 becomes 0.2 and passes.
            commands.ClearTargets(ClearFlags.All, new(1f, 0f, 1f), 0.25f, 7);
            // The second target has an integer format, so the values are stored as the numbers 3,
            // 2, 1 and 9 and are not scaled by 255.
            commands.ClearColor(1, new(3f, 2f, 1f, 9f));
            // Only the square in front of the new depth value passes the depth test. Both squares need the new stencil value and
            // are limited by the scissor rectangle.
            foreach (float depth in (float[])[-0.4f, -0.6f])
                commands.DrawMesh(
                    Shapes.Quad,
                    Matrix4x4.Translate(new(0f, 0f, depth)),
                    CreateMaterial(WithDirectives("@stencil ref=7 compare=Equal\n" + (depth > -0.5f ? "@blend Zero Zero" : ""))),
                    properties: null
                );
        });
        Assert.Equal(new Color(1f, 0f, 1f), PixelOf(canvas, 30, 30));
        Assert.Equal(Color.white, PixelOf(canvas, 2, 2));
        var copy = new Texture2D(1, 1, GraphicsFormat.R8G8B8A8_UInt);
        RenderTexture.active = integerTarget;
        copy.ReadPixels(new(20f, 20f, 1f, 1f));
        Assert.Equal([3, 2, 1, 9], copy.GetRawTextureData());
    }

    [Fact]
    public void EachRenderTargetReceivesItsShaderOutput()
    {
        // The vertex shader needs no mesh: the corners (-1, -1), (-1, 3) and (3, -1) form one
        // triangle that covers the whole image. The number in front of a state selects the target
        // it applies to.
        Material material = CreateMaterial(
            """
            @pass Main
            @depth off
            @blend 1: One One
            @colormask 2: R
            @vertex
            void main() { gl_Position = vec4(gl_VertexID == 2 ? 3 : -1, gl_VertexID == 1 ? 3 : -1, 0, 1); }
            @fragment
            layout(location = 0) out vec4 first;
            layout(location = 1) out vec4 second;
            layout(location = 2) out vec4 third;
            void main() { first = vec4(1, 0, 0, 1); second = vec4(0, 0.5, 0, 1); third = vec4(1); }
            """
        );
        RenderTexture[] targets =
        [
            CreateCanvas(8, depth: 0),
            CreateCanvas(8, depth: 0),
            CreateCanvas(8, GraphicsFormat.R16G16B16A16_SFloat, depth: 0),
        ];
        Run(commands =>
        {
            commands.SetRenderTarget(
                new TargetBinding(
                    [.. targets.Select(t => new RenderTargetId(t))],
                    [LoadAction.Load, LoadAction.Load, LoadAction.Load],
                    [StoreAction.Store, StoreAction.Store, StoreAction.Store],
                    RenderTargetId.None,
                    LoadAction.DontCare,
                    StoreAction.DontCare
                )
            );
            // Only the second target is cleared, as its blending adds to the old value: 0.2 + 0.5
            // = 0.7 in green.
            commands.ClearColor(1, new(0.2f, 0.2f, 0.2f));
            commands.DrawProcedural(Matrix4x4.identity, material, 0, MeshTopology.Triangles, 3);
        });
        Assert.Equal(Color.red, PixelOf(targets[0], 4, 4));
        Assert.Equal(0.7f, PixelOf(targets[1], 4, 4).g, 0.01f);
        // The shader writes 1 to all channels, but the mask lets only red through. Green, blue and
        // the alpha of 1 are the initial contents of the canvas.
        Assert.Equal(Color.red, PixelOf(targets[2], 4, 4));
    }

    [Fact]
    public void ShadowMapStoresDepthAndComparesWhenSampled()
    {
        var depth = new RenderTexture(64, 64, 16, RenderTextureFormat.Shadowmap);
        Material caster = CreateMaterial(Textured);
        Material receiver = CreateMaterial(
            Full(
                """
                uniform sampler2DShadow shadows;
                uniform sampler2D raw;
                void main() { color = vec4(texture(shadows, vec3(uv, 0.5)), texture(raw, uv).r, 0, 1); }
                """
            )
        );
        // The same texture is bound twice. A shadow sampler needs depth comparison turned on and a
        // plain sampler needs it off, so the two uses must not share one sampler state.
        receiver.SetTexture("shadows", depth);
        receiver.SetTexture("raw", depth);
        RenderTexture canvas = CreateCanvas(depth: 0);
        Run(commands =>
        {
            commands.SetRenderTarget(depth, LoadAction.Clear, StoreAction.Store);
            // The square at z = -0.5 stores the depth 0.25, which is in front of the value 0.5
            // that the receiver compares with.
            commands.DrawMesh(
                Shapes.Quad,
                Matrix4x4.TRS(new(0f, 0f, -0.5f), Quaternion.Euler(0f, 0f, 30f), Vector3.one * 0.5f),
                caster
            );
            commands.SetRenderTarget(canvas);
            commands.DrawProcedural(Matrix4x4.identity, receiver, 0, MeshTopology.Triangles, 3);
        });
        Reference.Check(canvas, "ShadowMap");
    }

    [Fact]
    public void MultisamplingSmoothsEdges()
    {
        // With 4 samples, a pixel on a slanted edge can be covered by quarters. The rotation makes
        // sure that the edges cross pixels at varying positions.
        var target = new RenderTexture(
            new RenderTextureDescription(64, 64, GraphicsFormat.R8G8B8A8_UNorm, 24) { msaaSamples = 4 }
        );
        Run(commands =>
        {
            commands.SetRenderTarget(target, LoadAction.Clear, StoreAction.Store);
            commands.DrawMesh(
                Shapes.Quad,
                Matrix4x4.TRS(default, Quaternion.Euler(0f, 0f, 20f), Vector3.one * 0.6f),
                CreateMaterial(Textured)
            );
        });
        Reference.Check(target, "Multisampled");
    }

    [Fact]
    public void WindowAndScreenshotShowScreenTexture()
    {
        Run(commands =>
        {
            commands.SetRenderTarget(RenderTargetId.CameraTarget);
            commands.ClearTargets(true, true, new(0.5f, 0.25f, 0f));
            // The quad spans y from -2.9 to -0.9, so it fills only the lowest 5 percent of the
            // screen. Row 2 is white and row 200 has the clear color.
            commands.DrawMesh(Shapes.Quad, Matrix4x4.Translate(new(0f, -1.9f, 0f)), CreateMaterial(Textured));
        });
        // The screen texture is linear. The window shows it with sRGB encoding, which must be applied exactly once.
        Device.CopyToWindow();
        Device.Gl.BindFramebuffer(FramebufferTarget.ReadFramebuffer, 0);
        Span<byte> pixel = stackalloc byte[4];
        // Encoding linear 0.5 and 0.25 as sRGB gives 188 and 137. The pixels are read before
        // Present, because the back buffer is undefined after the buffers are swapped.
        foreach (var (y, color) in ((int, byte[])[])[(2, [255, 255, 255]), (200, [188, 137, 0])])
        {
            Device.Gl.ReadPixels(9, y, 1, 1, PixelFormat.Rgba, PixelType.UnsignedByte, pixel);
            Assert.Equal(color, pixel[..3].ToArray());
        }
        Device.Present();
        using var directory = new TempDirectory();
        ScreenCapture.Save(directory["screen.png"]);
        var screenshot = new Texture2D(1, 1);
        Assert.True(screenshot.LoadImage(File.ReadAllBytes(directory["screen.png"])));
        // LoadImage replaces the 1 by 1 size with that of the file, and the file must hold sRGB
        // values like the window.
        Assert.Equal((Device.Screen.width, 188), (screenshot.width, (int)(screenshot.GetPixel(3, 200).r * 255f)));
    }

    [Fact]
    public void TemporaryTexturesAreReusedAndFreedWhenUnused()
    {
        var description = new RenderTextureDescription(16, 16, GraphicsFormat.R8_UNorm, 0);
        var first = RenderTexture.GetTemporary(description);
        // The first texture is still in use, so an equal description must yield another one.
        Assert.NotSame(first, RenderTexture.GetTemporary(description));
        RenderTexture.ReleaseTemporary(first);
        Assert.Same(first, RenderTexture.GetTemporary(description));
        RenderTexture.ReleaseTemporary(first);
        Assert.Throws<InvalidOperationException>(() => RenderTexture.ReleaseTemporary(first));
        // The released texture stays in the pool for a while and is destroyed once enough frames
        // pass without use.
        for (int i = 0; i < 20; i++)
            Device.EndFrame();
        Assert.False(first.Exists());
    }

    [Fact]
    public void FailedCubemapRenderIsNotRetried()
    {
        var description = new RenderTextureDescription(8, 8, GraphicsFormat.R8G8B8A8_UNorm, 0)
        {
            dimension = TextureDimension.Cube,
        };
        Camera camera = new SceneObject("Camera").AddComponent<Camera>();
        var destroyedTexture = new RenderTexture(description);
        Engine.Object.DestroyImmediate(destroyedTexture);
        Assert.Throws<InvalidOperationException>(() => camera.RenderToCubemap(destroyedTexture));
        // There is no assertion here. The test passes if the failed call leaves nothing behind
        // that makes this one throw.
        camera.RenderToCubemap(new RenderTexture(description));
    }
}

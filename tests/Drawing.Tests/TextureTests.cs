/*
 * Checks textures from upload to sampling: formats, mipmaps, copies between textures, atlases,
 * fallbacks for missing textures, release of GPU memory and reading pixels back. The usual path is
 * to fill a texture, draw it to a canvas with Graphics.Blit or a material on a full-screen shader,
 * and read single pixels with PixelOf. Images with many details are compared by Reference.Check
 * with a stored picture of the given name. Some tests change static state, such as the active
 * render texture or the warm-up flags, and set it back themselves.
 */
using System.Runtime.InteropServices;
using Engine;
using Engine.Rendering;
using static EngineTests.Rendering.TestShaders;

namespace EngineTests.Rendering;

public class TextureTests : DrawingTest
{
    /// <summary>Uploads a texel in each format that the GPU supports and reads it in a shader.</summary>
    [Fact]
    public void AllTextureFormatsCanBeSampled()
    {
        RenderTexture canvas = CreateCanvas(4, GraphicsFormat.R32G32B32A32_SFloat, depth: 0);
        // Green is the only zero, so a value that ends up in the wrong green channel shows at
        // once.
        var color = new Color(1f, 0f, 1f, 1f);
        var mismatches = new List<string>();
        foreach (GraphicsFormat format in Enum.GetValues<GraphicsFormat>())
        {
            var info = FormatInfo.Get(format);
            if (!info.IsKnown || info.HasDepth || info.Class == FormatClass.Integer)
                continue;
            // Blocks of 4 texels do not divide a width of 5 evenly, so the upload must round the
            // number of blocks up, and again for the smaller mip levels.
            if (info.IsCompressed)
            {
                // If the size of the blocks were wrong, the driver would log a warning, which fails the test.
                if (DeviceInfo.SupportsFormat(format, FormatUsage.Sample))
                    Graphics.Blit(new Texture2D(5, 4, format, mipChain: true), canvas);
                continue;
            }
            if (format is GraphicsFormat.B10G11R11_UFloat or GraphicsFormat.E5B9G9R9_UFloat)
                continue;
            if (!DeviceInfo.SupportsFormat(format, FormatUsage.Sample))
            {
                // Only these two formats may be missing on a GPU. The lack of any other format
                // fails the test instead of being skipped silently.
                Assert.True(format is GraphicsFormat.R8_SRGB or GraphicsFormat.R8G8_SRGB, $"{format} is missing");
                continue;
            }
            var texture = new Texture2D(1, 1, format);
            bool signed = info.Type is Silk.NET.OpenGL.PixelType.Short;
            // Signed 16-bit formats get raw bytes. 0x7F7F is 32639 of 32767, slightly less than 1,
            // so these formats are only uploaded and drawn, and the exact comparison below leaves
            // them out.
            if (signed)
                texture.LoadRawTextureData(Enumerable.Repeat((byte)0x7F, info.BlockBytes).ToArray());
            else
                texture.SetPixel(0, 0, color);
            texture.Apply();
            Graphics.Blit(texture, canvas);
            // Counts the color channels that the shader should see. Channels that a format lacks
            // read as 0, so a format with only alpha gives black, and one with red and green gives
            // pure red.
            int channels = info.IsAlphaOnly
                ? 0
                : info.Layout switch
                {
                    Silk.NET.OpenGL.PixelFormat.Red => 1,
                    Silk.NET.OpenGL.PixelFormat.RG => 2,
                    _ => 3,
                };
            var expected = new Color(channels > 0 ? 1f : 0f, 0f, channels > 2 ? 1f : 0f);
            // Mismatches are collected so that one run names all failing formats.
            if (!signed && PixelOf(canvas, 1, 1) != expected)
                mismatches.Add($"{format}: {PixelOf(canvas, 1, 1)}");
        }
        Assert.Empty(mismatches);
    }

    [Fact]
    public void IntegerTextureIsReadWithAnyFilter()
    {
        RenderTexture canvas = CreateCanvas(4, GraphicsFormat.R32G32B32A32_SFloat, depth: 0);
        // OpenGL treats an integer texture with a linear filter as incomplete, so the requested
        // filter must not reach the driver unchanged.
        var texture = new Texture2D(2, 2, GraphicsFormat.R8_UInt) { filterMode = FilterMode.Trilinear };
        // All texels are equal, so the result does not depend on which one is picked.
        texture.LoadRawTextureData([7, 7, 7, 7]);
        texture.Apply();
        Material material = CreateMaterial(
            Full("uniform usampler2D _Numbers; void main() { color = vec4(texture(_Numbers, uv)); }")
        );
        material.SetTexture("_Numbers", texture);
        Fill(canvas, material);
        Assert.Equal(7f, PixelOf(canvas, 1, 1).r);
    }

    [Fact]
    public void OversizedTextureIsLogged()
    {
        // One texel more than the limit is enough. Apply must log the problem and return, since an
        // exception would end the test before the message is read.
        new Texture2D(DeviceInfo.maxTextureSize + 1, 1).Apply();
        Assert.Contains("too large for the GPU", TakeProblem());
    }

    [Fact]
    public void RenderTextureFormatsStoreDrawnColor()
    {
        GraphicsFormat[] formats =
        [
            GraphicsFormat.R8_UNorm,
            GraphicsFormat.R8G8_UNorm,
            GraphicsFormat.R8G8B8A8_UNorm,
            GraphicsFormat.R8G8B8A8_SRGB,
            GraphicsFormat.R16_UNorm,
            GraphicsFormat.R16_SFloat,
            GraphicsFormat.R16G16_SFloat,
            GraphicsFormat.R16G16B16A16_SFloat,
            GraphicsFormat.R32_SFloat,
            GraphicsFormat.R32G32_SFloat,
            GraphicsFormat.R32G32B32A32_SFloat,
            GraphicsFormat.B10G11R11_UFloat,
            GraphicsFormat.A2B10G10R10_UNorm,
            GraphicsFormat.R5G6B5_UNorm,
        ];
        RenderTexture copy = CreateCanvas(4, GraphicsFormat.R32G32B32A32_SFloat, depth: 0);
        foreach (GraphicsFormat format in formats)
        {
            RenderTexture target = CreateCanvas(4, format, depth: 0);
            Run(commands =>
            {
                // The gray is the same in all channels, so checking red is enough even for formats
                // that store nothing else.
                commands.SetRenderTarget(target);
                commands.ClearTargets(false, true, new(0.25f, 0.25f, 0.25f));
            });
            Graphics.Blit(target, copy);
            float red = PixelOf(copy, 1, 1).r;
            // The tolerance covers the coarsest format: 5 bits store 0.25 as 8 / 31, about 0.258.
            // It still catches an sRGB conversion done on one side only, which would give about
            // 0.54 or 0.05.
            Assert.True(MathF.Abs(red - 0.25f) < 0.02f, $"{format}: {red}");
        }
    }

    /// <summary>Scripts pass plain integers, which must mean the same format in both enums.</summary>
    [Fact]
    public void FormatEnumsHaveSameValues()
    {
        foreach (RenderTextureFormat format in Enum.GetValues<RenderTextureFormat>())
        {
            RenderTexture first = new(8, 8, 16, format);
            RenderTexture second = new(8, 8, 16, (GraphicsFormat)format);
            // Both parts are compared because a format may describe depth instead of color.
            Assert.Equal((first.graphicsFormat, first.DepthFormat), (second.graphicsFormat, second.DepthFormat));
        }
    }

    [Fact]
    public void MipmapsAreGeneratedAfterUploadAndDrawing()
    {
        var checker = new Texture2D(64, 64, GraphicsFormat.R8G8B8A8_UNorm, mipChain: true) { filterMode = FilterMode.Trilinear };
        // The squares are 8 texels wide. At level 3 each one has shrunk to a single texel, and
        // from level 4 on red and blue blend into purple.
        checker.SetPixels([
            .. Enumerable.Range(0, 64 * 64).Select(i => (i % 64 / 8 + i / 64 / 8) % 2 == 0 ? Color.red : Color.blue),
        ]);
        checker.Apply();
        // The sizes are 64, 32, 16, 8, 4, 2 and 1.
        Assert.Equal(7, checker.mipmapCount);

        var renderTexture = new RenderTexture(
            new RenderTextureDescription(64, 64, GraphicsFormat.R8G8B8A8_UNorm, 0) { useMipMap = true, autoGenerateMips = true }
        );
        // The blit draws only the largest level. The smaller ones must follow by themselves
        // because autoGenerateMips is set.
        Graphics.Blit(checker, renderTexture);
        // Seven columns show the levels 0 to 6, with the uploaded texture in the upper half and
        // the drawn one in the lower half. The canvas is 112 pixels wide, which gives each level
        // 16 pixels.
        Material mipMaterial = CreateMaterial(
            Full(
                "uniform sampler2D a; uniform sampler2D b; void main() { float l = floor(uv.x * 7); color = uv.y > 0.5 ? textureLod(a, uv, l) : textureLod(b, uv, l); }"
            )
        );
        mipMaterial.SetTexture("a", checker);
        mipMaterial.SetTexture("b", renderTexture);
        RenderTexture canvas = CreateCanvas(112, depth: 0);
        Fill(canvas, mipMaterial);
        Reference.Check(canvas, "Mips");
    }

    /// <summary>With software rendering, a separate shader generates the mipmaps of cubemaps.</summary>
    [Fact]
    public void CubemapMipmapsMatchThoseOfDriver()
    {
        const int size = 16;
        GraphicsFormat format = GraphicsFormat.R16G16B16A16_SFloat;
        var cube = new RenderTexture(
            new RenderTextureDescription(size, size, format, 0) { dimension = TextureDimension.Cube, useMipMap = true }
        );
        // Each channel has its own frequency and each face its own slope, so swapped faces or
        // channels would change the result.
        Material waveMaterial = CreateMaterial(
            Full("uniform float _Face; void main() { color = sin(vec4(9, 7, 5, 3) * (uv.x + uv.y * _Face)); }")
        );
        for (int face = 0; face < 6; face++)
        {
            waveMaterial.SetFloat("_Face", face);
            Run(commands => commands.Blit(RenderTargetId.None, new RenderTargetId(cube, 0, face), waveMaterial));
        }
        cube.GenerateMips();
        // These levels must be read before the next line, where the driver overwrites them in the
        // same texture.
        Half[][] actualLevels = ReadMipLevels();
        Device.Gl.GenerateTextureMipmap(cube.Use());
        // Zip stops at the shorter sequence, so a missing level would go unnoticed without this
        // check. A size of 16 gives five levels.
        Assert.Equal(5, actualLevels.Length);
        foreach (var (actual, expected) in actualLevels.Zip(ReadMipLevels()))
            Assert.All(actual.Zip(expected), pair => Assert.Equal((float)pair.First, (float)pair.Second, 0.01f));

        // The collection expression runs the query at once. A lazy query would read the texture
        // only after the driver had replaced its levels.
        Half[][] ReadMipLevels() =>
            [
                .. Enumerable
                    .Range(0, cube.mipmapCount)
                    .Select(mip =>
                    {
                        // A level holds six faces with four channels per texel, so the last one,
                        // with a single texel per face, has 24 values.
                        var texels = new Half[(size >> mip) * (size >> mip) * 6 * 4];
                        var extent = (size >> mip, size >> mip, 6);
                        TextureStorage.Read(cube.Use(), format, mip, default, extent, MemoryMarshal.AsBytes(texels.AsSpan()));
                        return texels;
                    }),
            ];
    }

    [Fact]
    public void CopyTextureSupportsRegionsAndMipLevels()
    {
        var source = new Texture2D(16, 16, GraphicsFormat.R8G8B8A8_UNorm, mipChain: true);
        // Red grows with x and green with y, so the color of a copied texel tells where it came
        // from.
        source.SetPixels([.. Enumerable.Range(0, 256).Select(i => new Color(i % 16 / 15f, i / 16 / 15f, 0f))]);
        source.Apply();
        var textureArray = new RenderTexture(
            new RenderTextureDescription(16, 16, GraphicsFormat.R8G8B8A8_UInt, 0)
            {
                dimension = TextureDimension.Tex2DArray,
                volumeDepth = 3,
                useMipMap = true,
            }
        );
        RenderTexture canvas = CreateCanvas(32, depth: 0);
        Run(commands =>
        {
            // Copying keeps the bits of the texels if the formats have the same size.
            commands.CopyTexture(source, 0, 0, textureArray, 2, 0);
            // Level 1 of the source goes to level 1 of another slice. Both are 8 texels wide, so
            // the sizes match.
            commands.CopyTexture(source, 0, 1, textureArray, 1, 1);
            commands.CopyTexture(textureArray, 2, 0, canvas, 0, 0);
            // The numbers are slice, level, x, y, width and height of the source, then slice,
            // level, x and y of the target. The region from 2 to 8 ends exactly at the edge of the
            // 8 texel wide level.
            commands.CopyTexture(textureArray, 1, 1, 2, 2, 6, 6, canvas, 0, 0, 20, 4);
            commands.CopyTexture(source, 0, 0, 8, 8, 8, 8, canvas, 0, 0, 20, 20);
        });
        Reference.Check(canvas, "Copies");

        RenderTexture[] depthTextures = new[]
        {
            new RenderTexture(8, 8, 32, RenderTextureFormat.Depth),
            new RenderTexture(8, 8, 32, RenderTextureFormat.Depth),
        };
        Run(commands =>
        {
            commands.SetRenderTarget(depthTextures[0]);
            // 0.75 has an exact binary form, so the copied depth can be compared without a
            // tolerance.
            commands.ClearTargets(true, true, default, 0.75f);
            commands.CopyTexture(depthTextures[0], depthTextures[1]);
        });
        var texel = new byte[4];
        TextureStorage.Read(depthTextures[1].Use(), GraphicsFormat.D32_SFloat, 0, default, (1, 1, 1), texel);
        Assert.Equal(0.75f, BitConverter.ToSingle(texel));
        // Depth cannot be copied to a color texture, and the call must say so by throwing.
        Assert.Throws<InvalidOperationException>(() => Graphics.CopyTexture(depthTextures[0], canvas));
    }

    [Fact]
    public void Texture3DAndCubemapCanBeSampled()
    {
        var volume = new Texture3D(2, 2, 2, GraphicsFormat.R8G8B8A8_UNorm) { wrapMode = TextureWrapMode.Clamp };
        // The bits of the index are the x, y and z position of the texel, so each corner has its
        // own position as its color. Index 5, for example, is at (1, 0, 1) and is magenta.
        volume.SetPixels([.. Enumerable.Range(0, 8).Select(i => new Color(i & 1, i >> 1 & 1, i >> 2))]);
        volume.Apply();
        var cube = new Cubemap(1, GraphicsFormat.R8G8B8A8_UNorm) { filterMode = FilterMode.Point };
        Color[] faces = [Color.red, Color.cyan, Color.green, Color.magenta, Color.blue, Color.yellow];
        for (int i = 0; i < 6; i++)
            cube.SetPixels([faces[i]], (CubemapFace)i);
        cube.Apply();
        // In the upper half the direction circles around the vertical axis and rises from 0 to 3,
        // so it crosses the four sides and then the top face. The lower half shows a diagonal cut
        // through the volume, as x and z grow together.
        Material material = CreateMaterial(
            Full(
                """
                uniform sampler3D block;
                uniform samplerCube cube;
                void main()
                {
                    float angle = uv.x * 6.28318;
                    vec3 direction = vec3(sin(angle), (uv.y - 0.5) * 6, cos(angle));
                    color = uv.y > 0.5 ? texture(cube, direction) : texture(block, vec3(uv.x, uv.y * 2, uv.x));
                }
                """
            )
        );
        material.SetTexture("block", volume);
        material.SetTexture("cube", cube);
        RenderTexture canvas = CreateCanvas(depth: 0);
        Fill(canvas, material);
        Reference.Check(canvas, "BlockAndCube");
    }

    [Fact]
    public void AtlasStoresTexturesWithMipmapsAndCubemaps()
    {
        var texture = new Texture2D(2, 2, GraphicsFormat.R8G8B8A8_UNorm) { filterMode = FilterMode.Point };
        texture.SetPixels([Color.red, Color.green, Color.blue, Color.white]);
        var cube = new Cubemap(1, GraphicsFormat.R8G8B8A8_UNorm) { filterMode = FilterMode.Point };
        Color[] faces = [Color.red, Color.cyan, Color.green, Color.magenta, Color.blue, Color.yellow];
        for (int i = 0; i < 6; i++)
            cube.SetPixels([faces[i]], (CubemapFace)i);
        var atlas = new Texture2DAtlas(64, 64, GraphicsFormat.R8G8B8A8_UNorm, powerOfTwo: true, mips: true, mipPadding: 1);
        // The display shader below runs uv.x up to 2 to show the atlas twice, so coordinates past
        // 1 must wrap around.
        atlas.Texture.wrapMode = TextureWrapMode.Repeat;
        Run(commands =>
        {
            Assert.True(atlas.Add(commands, texture, 20, 30, out Vector4 rect));
            // The requested 20 by 30 texels are rounded up to a square of 32, half of the atlas,
            // which gives a scale of 0.5 and an offset of 0.
            Assert.Equal((new Vector4(0.5f, 0.5f, 0f, 0f), true), (rect, atlas.Find(texture, out _)));
            Assert.True(atlas.Add(commands, cube, 32, 32, out _));
            // Two squares of 32 are taken already, so one that needs the whole atlas must be
            // refused.
            Assert.False(atlas.Add(commands, new Texture2D(1, 1), 64, 64, out _));
        });
        RenderTexture canvas = CreateCanvas(96, depth: 0);
        // The left half shows level 0 and the right half level 2, where missing padding would let
        // neighbors bleed into each other.
        Material displayMaterial = CreateMaterial(
            Full("uniform sampler2D atlas; void main() { color = textureLod(atlas, vec2(uv.x * 2, uv.y), uv.x > 0.5 ? 2 : 0); }")
        );
        displayMaterial.SetTexture("atlas", atlas.Texture);
        Fill(canvas, displayMaterial);
        Reference.Check(canvas, "Atlas");

        texture.SetPixels([Color.black, Color.black, Color.black, Color.black]);
        texture.Apply();
        Run(commands => atlas.Refresh(commands, texture));
        Assert.Equal(Color.black, PixelOf(atlas.Texture, 10, 10));

        // Nothing is drawn during a warm-up run. The texture is updated in the
        // next frame.
        texture.SetPixels([Color.white, Color.white, Color.white, Color.white]);
        texture.Apply();
        // These flags are static and would suppress draws everywhere, so they are cleared right
        // after the single refresh.
        DriverWarmUp.CanSkipDraws = DriverWarmUp.IsWarmUpRun = DriverWarmUp.CanSkipAnyDraw = true;
        Run(commands => atlas.Refresh(commands, texture));
        DriverWarmUp.CanSkipDraws = DriverWarmUp.IsWarmUpRun = DriverWarmUp.CanSkipAnyDraw = false;
        Assert.Equal(Color.black, PixelOf(atlas.Texture, 10, 10));
        // The skipped refresh must not have marked the texture as up to date, or this call would
        // leave the area black.
        Run(commands => atlas.Refresh(commands, texture));
        Assert.Equal(Color.white, PixelOf(atlas.Texture, 10, 10));

        atlas.Reset();
        Assert.False(atlas.Find(texture, out _));

        // Textures with a single channel are added in gray.
        var grayTexture = new Texture2D(1, 1, GraphicsFormat.R8_UNorm);
        grayTexture.SetPixels([Color.white]);
        Run(commands => atlas.Add(commands, grayTexture, 8, 8, out _));
        // A plain copy of the red channel would give red here instead of white.
        Assert.Equal(Color.white, PixelOf(atlas.Texture, 4, 4));
    }

    [Fact]
    public void InvalidTexturesAreReplacedByDefault()
    {
        Material material = CreateMaterial(
            "@property texture2D declared = white\n@property textureCube around = white\n"
                + Full(
                    "uniform sampler2D free; void main() "
                        + "{ color = vec4(texture(declared, uv).r, texture(free, uv).r, texture(around, vec3(1)).r, 1); }"
                )
        );
        RenderTexture canvas = CreateCanvas(4, depth: 0);
        var texture = new Texture2D(1, 1);
        texture.SetPixel(0, 0, new(0f, 1f, 0f));
        // Each channel of the result shows one texture. Both declared properties fall back to
        // white, and the undeclared sampler reads black.
        Assert.Equal(new Color(1f, 0f, 1f), Draw());
        // The material has no value of its own for this property, so the global texture applies.
        // Its red is 0, which clears the first channel.
        Shader.SetGlobalTexture(Shader.PropertyToID("declared"), texture);
        Assert.Equal(new Color(0f, 0f, 1f), Draw());
        Engine.Object.DestroyImmediate(texture);
        Assert.Equal(new Color(1f, 0f, 1f), Draw());
        // A cubemap cannot be bound to a 2D sampler, so the default must be used again.
        material.SetTexture("declared", new Cubemap(1, GraphicsFormat.R8_UNorm));
        Assert.Equal(new Color(1f, 0f, 1f), Draw());

        Color Draw()
        {
            Fill(canvas, material);
            return PixelOf(canvas, 1, 1);
        }
    }

    [Fact]
    public void UnreferencedTextureIsFreed()
    {
        uint handle = CreateUnreferencedTexture();
        // Each pass collects garbage, lets the finalizers finish and runs a frame, so that a
        // release handed over by a finalizer can be carried out. The limit of 20 keeps a leak from
        // looping forever.
        for (int i = 0; i < 20 && Device.Gl.IsTexture(handle); i++)
        {
            GC.Collect();
            GC.WaitForPendingFinalizers();
            Frame.Run();
        }
        Assert.False(Device.Gl.IsTexture(handle));

        // The texture is created in a separate method so that no local variable of the test keeps
        // it alive. Only the handle, a plain number, comes back.
        static uint CreateUnreferencedTexture() => new RenderTexture(8, 8, 0, GraphicsFormat.R8_UNorm).Use();
    }

    /// <summary>The expected string lists the red values on the diagonal of the copy.</summary>
    [Theory]
    [InlineData(-1f, 0, "0111")]
    [InlineData(2f, 0, "1100")]
    [InlineData(0f, 3, "0001")]
    [InlineData(0f, -3, "1000")]
    [InlineData(4f, 0, "0000")]
    [InlineData(1e30f, int.MinValue, "0000")]
    public void ReadPixelsSkipsAreaOutsideTexture(float sourceOrigin, int targetOrigin, string expected)
    {
        var white = new Texture2D(1, 1);
        white.SetPixel(0, 0, Color.white);
        white.Apply();
        RenderTexture canvas = CreateCanvas(4, GraphicsFormat.R8G8B8A8_UNorm, depth: 0);
        Graphics.Blit(white, canvas);
        // Texels that ReadPixels skips keep the initial value of this new texture, and the zeros
        // in the expected strings rely on that.
        var copy = new Texture2D(4, 4, GraphicsFormat.R8G8B8A8_UNorm);
        // ReadPixels reads from the active render texture. This is static state, so it is reset
        // after the call.
        RenderTexture.active = canvas;
        // The 9 by 9 area is larger than both textures, so it must be clipped at the far end too.
        // With a source origin of -1, target texel 0 would read from -1 and is skipped, while 1 to
        // 3 read from 0 to 2, hence "0111". The last case must not overflow when the origins are
        // converted or added.
        copy.ReadPixels(new(sourceOrigin, sourceOrigin, 9f, 9f), targetOrigin, targetOrigin);
        RenderTexture.active = null;
        Assert.Equal(expected, string.Concat(Enumerable.Range(0, 4).Select(i => (int)copy.GetPixel(i, i).r)));
    }
}

using System.Runtime.InteropServices;
using Engine;
using Engine.Rendering;
using static EngineTests.Rendering.TestShaders;

namespace EngineTests.Rendering;

public class TextureTests : DrawingTest
{
    /// <summary>Uploads a texel in each format that the GPU supports and reads it in a shader.</summary>
    [Fact]
    public void EveryPictureFormatIsReadByShaders()
    {
        RenderTexture canvas = Canvas(4, GraphicsFormat.R32G32B32A32_SFloat, depth: 0);
        var color = new Color(1f, 0f, 1f, 1f);
        var wrong = new List<string>();
        foreach (GraphicsFormat format in Enum.GetValues<GraphicsFormat>())
        {
            var info = FormatInfo.Of(format);
            if (!info.Known || info.HasDepth || info.Class == FormatClass.Integer)
                continue;
            if (info.Compressed)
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
                Assert.True(format is GraphicsFormat.R8_SRGB or GraphicsFormat.R8G8_SRGB, $"{format} is missing");
                continue;
            }
            var texture = new Texture2D(1, 1, format);
            bool signed = info.Type is Silk.NET.OpenGL.PixelType.Short;
            if (signed)
                texture.LoadRawTextureData(Enumerable.Repeat((byte)0x7F, info.BlockBytes).ToArray());
            else
                texture.SetPixel(0, 0, color);
            texture.Apply();
            Graphics.Blit(texture, canvas);
            int channels = info.AlphaOnly
                ? 0
                : info.Layout switch
                {
                    Silk.NET.OpenGL.PixelFormat.Red => 1,
                    Silk.NET.OpenGL.PixelFormat.RG => 2,
                    _ => 3,
                };
            var expected = new Color(channels > 0 ? 1f : 0f, 0f, channels > 2 ? 1f : 0f);
            if (!signed && PixelOf(canvas, 1, 1) != expected)
                wrong.Add($"{format}: {PixelOf(canvas, 1, 1)}");
        }
        Assert.Empty(wrong);
    }

    [Fact]
    public void IntegersAreReadWhateverTheFilter()
    {
        RenderTexture canvas = Canvas(4, GraphicsFormat.R32G32B32A32_SFloat, depth: 0);
        var texture = new Texture2D(2, 2, GraphicsFormat.R8_UInt) { filterMode = FilterMode.Trilinear };
        texture.LoadRawTextureData([7, 7, 7, 7]);
        texture.Apply();
        Material material = MaterialOf(Full("uniform usampler2D _Numbers; void main() { color = vec4(texture(_Numbers, uv)); }"));
        material.SetTexture("_Numbers", texture);
        Fill(canvas, material);
        Assert.Equal(7f, PixelOf(canvas, 1, 1).r);
    }

    [Fact]
    public void APictureTooLargeForTheDeviceIsNamed()
    {
        new Texture2D(DeviceInfo.maxTextureSize + 1, 1).Apply();
        Assert.Contains("too large for the GPU", TakeProblem());
    }

    [Fact]
    public void RenderFormatsKeepWhatIsDrawn()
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
        RenderTexture copy = Canvas(4, GraphicsFormat.R32G32B32A32_SFloat, depth: 0);
        foreach (GraphicsFormat format in formats)
        {
            RenderTexture target = Canvas(4, format, depth: 0);
            Run(commands =>
            {
                commands.SetRenderTarget(target);
                commands.ClearTargets(false, true, new(0.25f, 0.25f, 0.25f));
            });
            Graphics.Blit(target, copy);
            float red = PixelOf(copy, 1, 1).r;
            Assert.True(MathF.Abs(red - 0.25f) < 0.02f, $"{format}: {red}");
        }
    }

    /// <summary>Scripts pass plain integers, which must mean the same format in both enums.</summary>
    [Fact]
    public void BothListsOfFormatsHaveTheSameNumbers()
    {
        foreach (RenderTextureFormat format in Enum.GetValues<RenderTextureFormat>())
        {
            RenderTexture one = new(8, 8, 16, format);
            RenderTexture other = new(8, 8, 16, (GraphicsFormat)format);
            Assert.Equal((one.graphicsFormat, one.DepthFormat), (other.graphicsFormat, other.DepthFormat));
        }
    }

    [Fact]
    public void SmallerLevelsAreMadeOnUploadAndAfterDrawing()
    {
        var checker = new Texture2D(64, 64, GraphicsFormat.R8G8B8A8_UNorm, mipChain: true) { filterMode = FilterMode.Trilinear };
        checker.SetPixels([
            .. Enumerable.Range(0, 64 * 64).Select(i => (i % 64 / 8 + i / 64 / 8) % 2 == 0 ? Color.red : Color.blue),
        ]);
        checker.Apply();
        Assert.Equal(7, checker.mipmapCount);

        var drawn = new RenderTexture(
            new RenderTextureDescription(64, 64, GraphicsFormat.R8G8B8A8_UNorm, 0) { useMipMap = true, autoGenerateMips = true }
        );
        Graphics.Blit(checker, drawn);
        Material levels = MaterialOf(
            Full(
                "uniform sampler2D a; uniform sampler2D b; void main() { float l = floor(uv.x * 7); color = uv.y > 0.5 ? textureLod(a, uv, l) : textureLod(b, uv, l); }"
            )
        );
        levels.SetTexture("a", checker);
        levels.SetTexture("b", drawn);
        RenderTexture canvas = Canvas(112, depth: 0);
        Fill(canvas, levels);
        Reference.Check(canvas, "Mips");
    }

    /// <summary>With software rendering, a separate shader generates the mipmaps of cubemaps.</summary>
    [Fact]
    public void SmallerLevelsOfCubesAreThoseOfTheDriver()
    {
        const int size = 16;
        GraphicsFormat format = GraphicsFormat.R16G16B16A16_SFloat;
        var cube = new RenderTexture(
            new RenderTextureDescription(size, size, format, 0) { dimension = TextureDimension.Cube, useMipMap = true }
        );
        Material waves = MaterialOf(
            Full("uniform float _Face; void main() { color = sin(vec4(9, 7, 5, 3) * (uv.x + uv.y * _Face)); }")
        );
        for (int face = 0; face < 6; face++)
        {
            waves.SetFloat("_Face", face);
            Run(commands => commands.Blit(RenderTargetId.None, new RenderTargetId(cube, 0, face), waves));
        }
        cube.GenerateMips();
        Half[][] ours = Levels();
        Device.Gl.GenerateTextureMipmap(cube.Use());
        Assert.Equal(5, ours.Length);
        foreach (var (own, other) in ours.Zip(Levels()))
            Assert.All(own.Zip(other), pair => Assert.Equal((float)pair.First, (float)pair.Second, 0.01f));

        Half[][] Levels() =>
            [
                .. Enumerable
                    .Range(0, cube.mipmapCount)
                    .Select(mip =>
                    {
                        var texels = new Half[(size >> mip) * (size >> mip) * 6 * 4];
                        var all = (size >> mip, size >> mip, 6);
                        TextureStorage.Read(cube.Use(), format, mip, default, all, MemoryMarshal.AsBytes(texels.AsSpan()));
                        return texels;
                    }),
            ];
    }

    [Fact]
    public void CopiesWholeTexturesPartsAndLevels()
    {
        var source = new Texture2D(16, 16, GraphicsFormat.R8G8B8A8_UNorm, mipChain: true);
        source.SetPixels([.. Enumerable.Range(0, 256).Select(i => new Color(i % 16 / 15f, i / 16 / 15f, 0f))]);
        source.Apply();
        var slices = new RenderTexture(
            new RenderTextureDescription(16, 16, GraphicsFormat.R8G8B8A8_UInt, 0)
            {
                dimension = TextureDimension.Tex2DArray,
                volumeDepth = 3,
                useMipMap = true,
            }
        );
        RenderTexture canvas = Canvas(32, depth: 0);
        Run(commands =>
        {
            // Copying keeps the bits of the texels if the formats have the same size.
            commands.CopyTexture(source, 0, 0, slices, 2, 0);
            commands.CopyTexture(source, 0, 1, slices, 1, 1);
            commands.CopyTexture(slices, 2, 0, canvas, 0, 0);
            commands.CopyTexture(slices, 1, 1, 2, 2, 6, 6, canvas, 0, 0, 20, 4);
            commands.CopyTexture(source, 0, 0, 8, 8, 8, 8, canvas, 0, 0, 20, 20);
        });
        Reference.Check(canvas, "Copies");

        RenderTexture[] depths = new[]
        {
            new RenderTexture(8, 8, 32, RenderTextureFormat.Depth),
            new RenderTexture(8, 8, 32, RenderTextureFormat.Depth),
        };
        Run(commands =>
        {
            commands.SetRenderTarget(depths[0]);
            commands.ClearTargets(true, true, default, 0.75f);
            commands.CopyTexture(depths[0], depths[1]);
        });
        var read = new byte[4];
        TextureStorage.Read(depths[1].Use(), GraphicsFormat.D32_SFloat, 0, default, (1, 1, 1), read);
        Assert.Equal(0.75f, BitConverter.ToSingle(read));
        Assert.Throws<InvalidOperationException>(() => Graphics.CopyTexture(depths[0], canvas));
    }

    [Fact]
    public void SamplesBlocksAndCubes()
    {
        var block = new Texture3D(2, 2, 2, GraphicsFormat.R8G8B8A8_UNorm) { wrapMode = TextureWrapMode.Clamp };
        block.SetPixels([.. Enumerable.Range(0, 8).Select(i => new Color(i & 1, i >> 1 & 1, i >> 2))]);
        block.Apply();
        var cube = new Cubemap(1, GraphicsFormat.R8G8B8A8_UNorm) { filterMode = FilterMode.Point };
        Color[] faces = [Color.red, Color.cyan, Color.green, Color.magenta, Color.blue, Color.yellow];
        for (int i = 0; i < 6; i++)
            cube.SetPixels([faces[i]], (CubemapFace)i);
        cube.Apply();
        Material material = MaterialOf(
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
        material.SetTexture("block", block);
        material.SetTexture("cube", cube);
        RenderTexture canvas = Canvas(depth: 0);
        Fill(canvas, material);
        Reference.Check(canvas, "BlockAndCube");
    }

    [Fact]
    public void AnAtlasHoldsPicturesWithTheirLevelsAndUnfoldsCubes()
    {
        var picture = new Texture2D(2, 2, GraphicsFormat.R8G8B8A8_UNorm) { filterMode = FilterMode.Point };
        picture.SetPixels([Color.red, Color.green, Color.blue, Color.white]);
        var cube = new Cubemap(1, GraphicsFormat.R8G8B8A8_UNorm) { filterMode = FilterMode.Point };
        Color[] faces = [Color.red, Color.cyan, Color.green, Color.magenta, Color.blue, Color.yellow];
        for (int i = 0; i < 6; i++)
            cube.SetPixels([faces[i]], (CubemapFace)i);
        var atlas = new Texture2DAtlas(64, 64, GraphicsFormat.R8G8B8A8_UNorm, powerOfTwo: true, mips: true, mipPadding: 1);
        atlas.Texture.wrapMode = TextureWrapMode.Repeat;
        Run(commands =>
        {
            Assert.True(atlas.Add(commands, picture, 20, 30, out Vector4 place));
            Assert.Equal((new Vector4(0.5f, 0.5f, 0f, 0f), true), (place, atlas.Find(picture, out _)));
            Assert.True(atlas.Add(commands, cube, 32, 32, out _));
            Assert.False(atlas.Add(commands, new Texture2D(1, 1), 64, 64, out _));
        });
        RenderTexture canvas = Canvas(96, depth: 0);
        Material show = MaterialOf(
            Full("uniform sampler2D atlas; void main() { color = textureLod(atlas, vec2(uv.x * 2, uv.y), uv.x > 0.5 ? 2 : 0); }")
        );
        show.SetTexture("atlas", atlas.Texture);
        Fill(canvas, show);
        Reference.Check(canvas, "Atlas");

        picture.SetPixels([Color.black, Color.black, Color.black, Color.black]);
        picture.Apply();
        Run(commands => atlas.Refresh(commands, picture));
        Assert.Equal(Color.black, PixelOf(atlas.Texture, 10, 10));

        // During a rehearsal, which only finds out which resources a frame needs, nothing is drawn. The texture is updated in the
        // next frame.
        picture.SetPixels([Color.white, Color.white, Color.white, Color.white]);
        picture.Apply();
        FirstDraws.CanWait = FirstDraws.IsRehearsal = FirstDraws.AnyCanBeMissing = true;
        Run(commands => atlas.Refresh(commands, picture));
        FirstDraws.CanWait = FirstDraws.IsRehearsal = FirstDraws.AnyCanBeMissing = false;
        Assert.Equal(Color.black, PixelOf(atlas.Texture, 10, 10));
        Run(commands => atlas.Refresh(commands, picture));
        Assert.Equal(Color.white, PixelOf(atlas.Texture, 10, 10));

        atlas.Reset();
        Assert.False(atlas.Find(picture, out _));

        // Textures with a single channel are added in gray.
        var light = new Texture2D(1, 1, GraphicsFormat.R8_UNorm);
        light.SetPixels([Color.white]);
        Run(commands => atlas.Add(commands, light, 8, 8, out _));
        Assert.Equal(Color.white, PixelOf(atlas.Texture, 4, 4));
    }

    [Fact]
    public void MissingFreedAndMismatchedTexturesReadAsTheDefault()
    {
        Material material = MaterialOf(
            "@property texture2D declared = white\n@property textureCube around = white\n"
                + Full(
                    "uniform sampler2D free; void main() "
                        + "{ color = vec4(texture(declared, uv).r, texture(free, uv).r, texture(around, vec3(1)).r, 1); }"
                )
        );
        RenderTexture canvas = Canvas(4, depth: 0);
        var texture = new Texture2D(1, 1);
        texture.SetPixel(0, 0, new(0f, 1f, 0f));
        Assert.Equal(new Color(1f, 0f, 1f), Draw());
        Shader.SetGlobalTexture(Shader.PropertyToID("declared"), texture);
        Assert.Equal(new Color(0f, 0f, 1f), Draw());
        Engine.Object.DestroyImmediate(texture);
        Assert.Equal(new Color(1f, 0f, 1f), Draw());
        material.SetTexture("declared", new Cubemap(1, GraphicsFormat.R8_UNorm));
        Assert.Equal(new Color(1f, 0f, 1f), Draw());

        Color Draw()
        {
            Fill(canvas, material);
            return PixelOf(canvas, 1, 1);
        }
    }

    [Fact]
    public void MemoryOfDroppedTexturesAndMeshesIsFreed()
    {
        uint handle = Drop();
        for (int i = 0; i < 20 && Device.Gl.IsTexture(handle); i++)
        {
            GC.Collect();
            GC.WaitForPendingFinalizers();
            Frame.Run();
        }
        Assert.False(Device.Gl.IsTexture(handle));

        static uint Drop() => new RenderTexture(8, 8, 0, GraphicsFormat.R8_UNorm).Use();
    }

    /// <summary>The expected string lists the red values on the diagonal of the copy.</summary>
    [Theory]
    [InlineData(-1f, 0, "0111")]
    [InlineData(2f, 0, "1100")]
    [InlineData(0f, 3, "0001")]
    [InlineData(0f, -3, "1000")]
    [InlineData(4f, 0, "0000")]
    [InlineData(1e30f, int.MinValue, "0000")]
    public void WhatLiesOutsideIsNotRead(float from, int to, string expected)
    {
        var white = new Texture2D(1, 1);
        white.SetPixel(0, 0, Color.white);
        white.Apply();
        RenderTexture canvas = Canvas(4, GraphicsFormat.R8G8B8A8_UNorm, depth: 0);
        Graphics.Blit(white, canvas);
        var copy = new Texture2D(4, 4, GraphicsFormat.R8G8B8A8_UNorm);
        RenderTexture.active = canvas;
        copy.ReadPixels(new(from, from, 9f, 9f), to, to);
        RenderTexture.active = null;
        Assert.Equal(expected, string.Concat(Enumerable.Range(0, 4).Select(i => (int)copy.GetPixel(i, i).r)));
    }
}

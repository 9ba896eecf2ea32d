/*
 * Checks that materials, textures, sprites and meshes keep their content when stored and loaded,
 * and that damaged or mismatched input gives a defined result. Most tests build an asset in memory
 * or write its JSON by hand, pass the bytes with a path and a requested type to AssetFormats.Load,
 * and compare what comes back. StoredFile.Write supplies the bytes for the round trips. Two tests
 * go through Resources.Load instead, which gets only a path. Problems that loading reports without
 * throwing are fetched with TakeProblem or TakeProblems.
 */
using System.Text;
using Engine;
using Engine.Rendering;
using Tests;

namespace EngineTests.Rendering;

public class AssetStorageTests : DrawingTest
{
    [Fact]
    public void MaterialRoundTripsAsJson()
    {
        var material = (Material)
            AssetFormats.Load(
                "materials/pane.json",
                """
                {
                  "Engine.Material": {
                    "shader": "shaders/Copy.shader",
                    "keywords": ["_ALPHATEST_ON"],
                    "renderQueue": 2450,
                    "values": { "_MainTex": "shaders/Copy.shader", "_BaseColor": [1, 0.5, 0, 1], "_Cutoff": 0.4 }
                  }
                }
                """u8.ToArray(),
                typeof(Material)
            )!;
        // A texture property that refers to another type of asset is reported and ignored.
        Assert.Contains("materials/pane.json", TakeProblem());
        // The file names the shader by its path, and loading has to yield the same instance that
        // Shader.Find returns, not a second copy.
        Assert.Same(Shader.Find("Copy"), material.shader);
        Assert.True(material.IsKeywordEnabled("_ALPHATEST_ON"));
        Assert.Equal((2450, 0.4f, new Color(1f, 0.5f, 0f)), (material.renderQueue, material.GetFloat("_Cutoff"), material.color));

        string json = Encoding.UTF8.GetString(StoredFile.Write(material));
        var reloaded = (Material)AssetFormats.Load("materials/again.json", Encoding.UTF8.GetBytes(json), typeof(Material))!;
        // Comparing the text of two writes also covers properties that the assertions above don't
        // name.
        Assert.Equal(json, Encoding.UTF8.GetString(StoredFile.Write(reloaded)));
        Material copy = Engine.Object.Instantiate(material);
        // The copy needs its own property values: setting its _Cutoff to 1 must leave 0.4 in the
        // source. The name "pane" comes from the path given to Load, without folder and extension.
        copy.SetFloat("_Cutoff", 1f);
        Assert.Equal((0.4f, "pane(Clone)"), (material.GetFloat("_Cutoff"), copy.name));
    }

    [Fact]
    public void AssetClassIsFoundInUnreferencedAssembly()
    {
        // No code in this project refers to the render pipeline.
        Assert.Equal("NBRPRenderConfig", Resources.Load<SettingsAsset>("pipeline/Default.json")?.GetType().Name);
    }

    /// <summary>
    /// A path that leads to no shader is reported once, while an explicit null is accepted
    /// silently. Both materials must still load and draw. The first case carries its own quotes, so
    /// that the second can become a JSON null.
    /// </summary>
    [Theory]
    [InlineData("\"shaders/Lost.shader\"", 1)]
    [InlineData("null", 0)]
    public void MaterialWithoutShaderDrawsMagenta(string shader, int expectedProblems)
    {
        byte[] file = Encoding.UTF8.GetBytes($$"""{ "Engine.Material": { "shader": {{shader}} } }""");
        var material = (Material)AssetFormats.Load("lost.json", file, typeof(Material))!;
        Assert.Equal(expectedProblems, TakeProblems().Count(problem => problem.Contains("shaders/Lost.shader")));
        RenderTexture canvas = CreateCanvas(8);
        Run(commands =>
        {
            commands.SetRenderTarget(canvas);
            commands.DrawMesh(Shapes.Quad, Matrix4x4.identity, material);
        });
        Assert.Equal(Color.magenta, PixelOf(canvas, 4, 4));
    }

    /// <summary>
    /// A mesh that names itself as its coarser version would form a chain without an end, so
    /// loading has to drop the reference, report it and still return the mesh.
    /// </summary>
    [Fact]
    public void SelfReferenceAsCoarserMeshIsIgnored()
    {
        using var files = new TestFiles { { "ring.mesh", "{\"coarser\":\"ring.mesh\"}\n" } };
        Assert.Null(Resources.Load<Mesh>("ring.mesh")!.coarser);
        Assert.Contains("coarser: the asset refers to itself", TakeProblem());
    }

    [Theory]
    [InlineData(GraphicsFormat.R8G8B8A8_SRGB)]
    [InlineData(GraphicsFormat.R16G16B16A16_SFloat)]
    public void TextureRoundTripsTexelsAndSettings(GraphicsFormat format)
    {
        // A 4 x 2 texture has three levels, 4 x 2, 2 x 1 and 1 x 1, which is the mipmapCount
        // expected below.
        var texture = new Texture2D(4, 2, format, mipChain: true) { wrapMode = TextureWrapMode.Mirror, anisoLevel = 4 };
        // Red and alpha rise by 1/8 per texel, so each texel is different and a changed order
        // would show.
        texture.SetPixels([.. Enumerable.Range(0, 8).Select(i => new Color(i / 8f, 1f, 0f, i / 8f))]);
        texture.Apply();
        var reloaded = (Texture2D)AssetFormats.Load("a.texture", StoredFile.Write(texture), typeof(Texture))!;
        // Use returns the texture that TextureStorage.Read takes as its source. The pixels must
        // still be readable after this call.
        reloaded.Use();
        // The expected values are read back from the source texture, because an 8-bit channel
        // can't hold the steps exactly: 1/8 of 255 is 31.875.
        Assert.Equal(texture.GetPixels(), reloaded.GetPixels());
        Assert.Equal(
            (format, 3, TextureWrapMode.Mirror, 4),
            (reloaded.graphicsFormat, reloaded.mipmapCount, reloaded.wrapMode, reloaded.anisoLevel)
        );
        // Valid texture data requested as a Mesh gives null, not an exception.
        Assert.Null(AssetFormats.Load("b.texture", StoredFile.Write(texture), typeof(Mesh)));
        Assert.Equal(texture.GetPixels(), Engine.Object.Instantiate(texture).GetPixels());
    }

    /// <summary>
    /// Compares the mipmaps of a loaded texture with those that the GPU holds for the source
    /// texture. Neither size is square, so one side reaches 1 before the other: 16 x 4 goes through
    /// 8 x 2 and 4 x 1 to 2 x 1 and 1 x 1.
    /// </summary>
    [Theory]
    [InlineData(GraphicsFormat.R8G8B8A8_SRGB, 16, 4)]
    [InlineData(GraphicsFormat.R8G8B8A8_UNorm, 2, 8)]
    public void LoadedMipmapsMatchGpuMipmaps(GraphicsFormat format, int width, int height)
    {
        // The fixed seed gives the same texels in each run.
        var random = new System.Random(1);
        var texture = new Texture2D(width, height, format, mipChain: true);
        var texels = new byte[width * height * 4];
        random.NextBytes(texels);
        texture.LoadRawTextureData(texels);
        texture.Apply();
        var loadedTexture = (Texture2D)AssetFormats.Load("a.texture", StoredFile.Write(texture), typeof(Texture))!;
        for (int mip = 0; mip < texture.mipmapCount; mip++)
        {
            byte[] loadedTexels = loadedTexture.GetRawTextureData(mip);
            // Zip stops at the shorter sequence, so both arrays need the same length for the whole
            // level to be compared.
            var gpuTexels = new byte[loadedTexels.Length];
            // Shifting alone would give 0 for the shorter side: 4 >> 3 is 0 at level 3 of the 16 x
            // 4 texture.
            var size = (Math.Max(width >> mip, 1), Math.Max(height >> mip, 1), 1);
            TextureStorage.Read(texture.Use(), format, mip, default, size, gpuTexels);
            // The bytes are subtracted as int, so differences can be negative. Two steps of 255
            // are allowed for different rounding.
            Assert.All(gpuTexels.Zip(loadedTexels), pair => Assert.InRange(pair.First - pair.Second, -2, 2));
        }
    }

    [Fact]
    public void PngFileLoadsAsTexture()
    {
        var texture = new Texture2D(3, 2);
        // Six different colors in a 3 x 2 image reveal swapped rows or columns, and two of them
        // check that alpha is kept.
        texture.SetPixels([Color.red, Color.green, Color.blue, Color.white, Color.clear, new(1f, 0f, 0f, 0.2f)]);
        var loaded = (Texture2D)AssetFormats.Load("a.png", texture.EncodeToPNG(), typeof(Texture2D))!;
        Assert.Equal(texture.GetPixels(), loaded.GetPixels());
    }

    /// <summary>
    /// The cases: data that is no image, and small files that claim to contain images of 12,000 and 65,536 pixels in each
    /// direction.
    /// </summary>
    [Theory]
    [InlineData("AQID")]
    [InlineData("iVBORw0KGgoAAAANSUhEUgAALuAAAC7gAQAAAAB5PrFcAAAACUlEQVR4nGMAAAABAAFe/335")]
    [InlineData("iVBORw0KGgoAAAANSUhEUgABAAAAAQAAAQAAAABE/w1OAAAAAElEQVQ1rwYe")]
    public void InvalidImageIsRejected(string file) =>
        Assert.False(new Texture2D(1, 1).LoadImage(Convert.FromBase64String(file)));

    [Fact]
    public void SpriteUsesPartOfTexture()
    {
        var texture = new Texture2D(8, 4);
        // The rectangle would end at 4 + 5 = 9, beyond the width of 8. The next one ends exactly
        // at 8 and is accepted.
        Assert.Throws<ArgumentException>(() => new Sprite(texture, new(4, 0, 5, 4), default));
        Assert.Equal(new Rect(4, 0, 4, 4), new Sprite(texture, new(4, 0, 4, 4), default).rect);

        Sprite Load(string fields) =>
            (Sprite)AssetFormats.Load("a.json", Encoding.UTF8.GetBytes($"{{\"Engine.Sprite\": {fields}}}"), typeof(Sprite))!;
        // Without any fields, a sprite still gets a texture, and its rectangle covers all of it.
        Sprite defaultSprite = Load("{}");
        Assert.Equal(new Rect(0, 0, defaultSprite.texture.width, defaultSprite.texture.height), defaultSprite.rect);
        // A rectangle of one texel fits whatever size the default texture has.
        Sprite sprite = Load("""{ "rect": [0, 0, 1, 1], "pivot": [1, 0], "pixelsPerUnit": 50, "border": [1, 2, 3, 4] }""");
        Assert.Equal(
            (new Rect(0, 0, 1, 1), new Vector2(1, 0), 50f, new Vector4(1, 2, 3, 4)),
            (sprite.rect, sprite.pivot, sprite.pixelsPerUnit, sprite.border)
        );
    }

    [Fact]
    public void MeshRoundTripsAllChannels()
    {
        // The values sit at the limits of what storage must hold: color components below 0 and
        // above 1 would be lost by clamping, and 255 is the largest bone index that fits in a
        // byte.
        var mesh = new Mesh
        {
            vertices = [new(0f, 0f, 0f), new(0f, 2f, 0f), new(1f, 0f, 0f), new(1f, 2f, 3f)],
            colors = [new(-0.1f, 2f, 0f), Color.red, Color.green, Color.blue],
            boneWeights =
            [
                .. Enumerable
                    .Range(0, 4)
                    .Select(i => new BoneWeight
                    {
                        boneIndex0 = i,
                        weight0 = 1f,
                        boneIndex3 = 255,
                    }),
            ],
            bindposes = [Matrix4x4.Translate(Vector3.one)],
            subMeshCount = 2,
        };
        mesh.SetUVs(2, [new Vector3(1f, 2f, 3f), default, default, default]);
        mesh.SetTriangles([0, 1, 2], 0);
        mesh.SetIndices([2, 3], MeshTopology.Lines, 1);
        var reloaded = (Mesh)AssetFormats.Load("a.mesh", StoredFile.Write(mesh), typeof(Mesh))!;
        Assert.Equal(mesh.vertices, reloaded.vertices);
        Assert.Equal(mesh.colors, reloaded.colors);
        Assert.Equal(mesh.boneWeights, reloaded.boneWeights);
        // The channel was set from three-component vectors and is read with four, the last filled
        // with 0.
        Assert.Equal(new Vector4(1f, 2f, 3f, 0f), reloaded.GetUVs(2)[0]);
        // GetTriangles returns the indices of a submesh even if its topology is lines.
        Assert.Equal([2, 3], reloaded.GetTriangles(1));
        Assert.Equal(
            (MeshTopology.Lines, mesh.bounds, mesh.bindposes[0]),
            (reloaded.GetTopology(1), reloaded.bounds, reloaded.bindposes[0])
        );
        // Normals were never set, and loading must not make them up.
        Assert.Empty(reloaded.normals);
        Assert.Equal(mesh.vertices, Engine.Object.Instantiate(mesh).vertices);
        // With the last four bytes cut off, the data is shorter than the mesh needs. This must
        // throw, not return a partly filled mesh.
        Assert.Throws<InvalidDataException>(() => AssetFormats.Load("b.mesh", StoredFile.Write(mesh)[..^4], typeof(Mesh)));
    }
}

/*
 * Tests how GlobalSDFBrickAsset loads its file in the background, and how voxels are converted
 * between textures and packed 16-bit values. The class registers itself as an asset resolver, so a
 * test decides through file and readsAllowed what a read finds and when it may finish, while
 * readCount tells how many reads took place. Querying IsLoaded starts a load without waiting for
 * it, and RunFramesUntil runs frames until the load has ended. Reading a property such as
 * Resolution needs the data at once.
 */
using Baking.Bricks;
using Engine;
using EngineTests;
using NimbraRenderer.GlobalSDF;
using Tests;

namespace RenderFeaturesTests.DistanceField;

public class BrickAssetTests : EngineTest, IAssetResolver
{
    const string FilePath = "bricks/Some.bytes";

    readonly GlobalSDFBrickAsset asset = new() { MeshSDFBinaryDataPath = FilePath, BrickIndex = [default] };
    /// <summary>
    /// A valid file with one brick of two voxels. Both voxels share one 16-bit value, so 7 means
    /// the bytes 7 and 0. Null stands for a missing file.
    /// </summary>
    byte[]? file = BrickFileWriter.Write(
        new()
        {
            Dimensions = new(1, 1, 1),
            Resolution = new(2, 1, 1),
            BricksCount = 1,
            Datas = [7],
        }
    );
    readonly ManualResetEventSlim readsAllowed = new(true);
    int readCount;

    public BrickAssetTests() => Resources.AddResolver(this);

    /// <summary>
    /// The resolver list is static, so without the removal this instance would go on answering the
    /// requests of later tests.
    /// </summary>
    public override void Dispose()
    {
        Resources.RemoveResolver(this);
        base.Dispose();
    }

    Engine.Object? IAssetResolver.Resolve(string path, Type type)
    {
        if (path != FilePath || file is null)
            return null;
        // Holds up the thread that reads while the gate is closed. Reads can happen on another
        // thread, hence the interlocked counter.
        readsAllowed.Wait();
        Interlocked.Increment(ref readCount);
        return AssetFormats.Load(path, file, typeof(TextAsset));
    }

    /// <summary>Queries the asset until the missing bricks are logged.</summary>
    void QueryUntilLogged()
    {
        using var log = new LogCapture();
        // The condition is itself the query that drives the load, and it ends the loop only while
        // the asset is not loaded.
        RunFramesUntil(() => !asset.IsLoaded && log.All.Any());
    }

    [Fact]
    public void FileIsLoadedInBackground()
    {
        // The gate must close before the first query. A load on the calling thread would block
        // inside IsLoaded and never reach Set.
        readsAllowed.Reset();
        Assert.False(asset.IsLoaded);
        readsAllowed.Set();
        RunFramesUntil(() => asset.IsLoaded);
        Assert.Equal([7], asset.SDFTexturesBinaryData!);
        Assert.Equal(new(2, 1, 1), asset.Resolution);
        Assert.Equal(1, readCount);
        // With another resolution scale, the same name refers to another file.
        asset.ResolutionScale = 2f;
        // No frames run in between, so the property itself has to complete the second read.
        Assert.Equal(new(2, 1, 1), asset.Resolution);
        Assert.Equal(2, readCount);
    }

    [Fact]
    public void DamagedFileIsLoggedOnceAndHasNoVoxels()
    {
        Assert.Equal([7], asset.SDFTexturesBinaryData!);
        file = file![..^9];
        // The new scale makes the asset drop the data it has already loaded and read the shortened
        // file.
        asset.ResolutionScale = 2f;
        Assert.Null(asset.SDFTexturesBinaryData);
        Assert.Equal(default, asset.Resolution);
        Assert.False(asset.IsLoaded);
        Assert.StartsWith($"Cannot read {FilePath}", TakeProblem());
    }

    /// <summary>A missing file must be logged only once, and a later download can provide it.</summary>
    [Fact]
    public void MissingFileIsLoggedOnceAndCanLoadLater()
    {
        var completeFile = file;
        file = null;
        // A direct read of a missing file throws, while IsLoaded only returns false and leaves a
        // log entry.
        Assert.Throws<FileNotFoundException>(() => asset.Resolution);
        QueryUntilLogged();
        file = completeFile;
        RunFramesUntil(() => asset.IsLoaded);
        Assert.Contains(FilePath, TakeProblem());
    }

    [Fact]
    public void PathOutsideContentIsRejected()
    {
        asset.MeshSDFBinaryDataPath = "../RenderFeatures.Tests.dll";
        Assert.Throws<ArgumentException>(() => asset.Resolution);
        QueryUntilLogged();
        Assert.Contains("outside", TakeProblem());
    }

    /// <summary>
    /// Red is scaled by 255 and truncated: 0.999 gives 254.7 and thus 254. Negative and non-finite
    /// values become 0, even positive infinity.
    /// </summary>
    [Theory]
    [InlineData(1f, 255)]
    [InlineData(0.999f, 254)]
    [InlineData(-3f, 0)]
    [InlineData(float.PositiveInfinity, 0)]
    [InlineData(float.NaN, 0)]
    public void RedChannelIsConvertedToVoxel(float red, int voxel)
    {
        var texture = new Texture3D(2, 1, 1, GraphicsFormat.R32_SFloat);
        texture.SetPixels([new(red, 0f, 0f), new(1f, 0f, 0f)]);
        var bricks = new GlobalSDFSerializeBrick();
        bricks.ConvertToBinary([texture], new(1, 1, 1));
        // The first voxel is the low byte and the second the high byte. For 254 and 255 this is
        // 65534, which is -2 as a short.
        Assert.Equal([(short)(voxel | 255 << 8)], bricks.Datas!);
    }

    [Fact]
    public void VoxelsRoundTripThroughTextures()
    {
        byte[] voxels = [.. Enumerable.Range(0, 256).Select(i => (byte)i)];
        var bricks = new GlobalSDFSerializeBrick
        {
            Resolution = new(8, 4, 4),
            BricksCount = 2,
            Datas = [.. voxels.Chunk(2).Select(pair => BitConverter.ToInt16(pair))],
        };
        List<Texture3D> textures = bricks.ConvertToTextures();
        // Each brick has 8 * 4 * 4 = 128 voxels, so texel 2 of the second texture is voxel 130.
        Assert.Equal(new Color(130 / 255f, 0f, 0f, 1f), textures[1].GetPixels()[2]);
        var converted = new GlobalSDFSerializeBrick();
        converted.ConvertToBinary(textures, new(2, 1, 1));
        Assert.Equal(bricks.Datas, converted.Datas);
        Assert.Equal(
            (2, 8, 4, 4),
            (converted.BricksCount, converted.Resolution!.x, converted.Resolution.y, converted.Resolution.z)
        );
        // Textures follow each other without a gap; a last voxel without a partner is dropped.
        var oddTexture = new Texture3D(3, 1, 1, GraphicsFormat.R8_UNorm);
        converted.ConvertToBinary([oddTexture, oddTexture, oddTexture], new(3, 1, 1));
        // Three textures of three voxels give nine bytes, which make four pairs.
        Assert.Equal(4, converted.Datas!.Length);
    }
}

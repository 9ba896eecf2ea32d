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
    byte[]? file = BrickFileWriter.Write(
        new()
        {
            Dimensions = new(1, 1, 1),
            Resolution = new(2, 1, 1),
            BricksCount = 1,
            Datas = [7],
        }
    );
    readonly ManualResetEventSlim disk = new(true);
    int reads;

    public BrickAssetTests() => Resources.AddResolver(this);

    public override void Dispose()
    {
        Resources.RemoveResolver(this);
        base.Dispose();
    }

    Engine.Object? IAssetResolver.Resolve(string path, Type type)
    {
        if (path != FilePath || file is null)
            return null;
        disk.Wait();
        Interlocked.Increment(ref reads);
        return AssetFormats.Load(path, file, typeof(TextAsset));
    }

    /// <summary>Queries the asset until the missing bricks are logged.</summary>
    void AskUntilTold()
    {
        using var log = new LogCapture();
        FramesUntil(() => !asset.IsLoaded && log.All.Any());
    }

    [Fact]
    public void AskingReadsTheFileInTheBackground()
    {
        disk.Reset();
        Assert.False(asset.IsLoaded);
        disk.Set();
        FramesUntil(() => asset.IsLoaded);
        Assert.Equal([7], asset.SDFTexturesBinaryData!);
        Assert.Equal(new(2, 1, 1), asset.Resolution);
        Assert.Equal(1, reads);
        // With another resolution scale, the same name refers to another file.
        asset.ResolutionScale = 2f;
        Assert.Equal(new(2, 1, 1), asset.Resolution);
        Assert.Equal(2, reads);
    }

    [Fact]
    public void ADamagedFileHasNoVoxelsAndIsToldOnce()
    {
        Assert.Equal([7], asset.SDFTexturesBinaryData!);
        file = file![..^9];
        asset.ResolutionScale = 2f;
        Assert.Null(asset.SDFTexturesBinaryData);
        Assert.Equal(default, asset.Resolution);
        Assert.False(asset.IsLoaded);
        Assert.StartsWith($"Cannot read {FilePath}", TakeProblem());
    }

    /// <summary>A later download can provide the file.</summary>
    [Fact]
    public void AMissingFileIsToldOnceAndMayStillCome()
    {
        var whole = file;
        file = null;
        Assert.Throws<FileNotFoundException>(() => asset.Resolution);
        AskUntilTold();
        file = whole;
        FramesUntil(() => asset.IsLoaded);
        Assert.Contains(FilePath, TakeProblem());
    }

    [Fact]
    public void OnlyAssetsAreRead()
    {
        asset.MeshSDFBinaryDataPath = "../RenderFeatures.Tests.dll";
        Assert.Throws<ArgumentException>(() => asset.Resolution);
        AskUntilTold();
        Assert.Contains("outside", TakeProblem());
    }

    [Theory]
    [InlineData(1f, 255)]
    [InlineData(0.999f, 254)]
    [InlineData(-3f, 0)]
    [InlineData(float.PositiveInfinity, 0)]
    [InlineData(float.NaN, 0)]
    public void RedBecomesAVoxel(float red, int voxel)
    {
        var texture = new Texture3D(2, 1, 1, GraphicsFormat.R32_SFloat);
        texture.SetPixels([new(red, 0f, 0f), new(1f, 0f, 0f)]);
        var bricks = new GlobalSDFSerializeBrick();
        bricks.ConvertToBinary([texture], new(1, 1, 1));
        Assert.Equal([(short)(voxel | 255 << 8)], bricks.Datas!);
    }

    [Fact]
    public void VoxelsGoIntoTexturesAndBack()
    {
        byte[] voxels = [.. Enumerable.Range(0, 256).Select(i => (byte)i)];
        var bricks = new GlobalSDFSerializeBrick
        {
            Resolution = new(8, 4, 4),
            BricksCount = 2,
            Datas = [.. voxels.Chunk(2).Select(pair => BitConverter.ToInt16(pair))],
        };
        List<Texture3D> textures = bricks.ConvertToTextures();
        Assert.Equal(new Color(130 / 255f, 0f, 0f, 1f), textures[1].GetPixels()[2]);
        var again = new GlobalSDFSerializeBrick();
        again.ConvertToBinary(textures, new(2, 1, 1));
        Assert.Equal(bricks.Datas, again.Datas);
        Assert.Equal((2, 8, 4, 4), (again.BricksCount, again.Resolution!.x, again.Resolution.y, again.Resolution.z));
        // Textures follow each other without a gap; a last voxel without a partner is dropped.
        var odd = new Texture3D(3, 1, 1, GraphicsFormat.R8_UNorm);
        again.ConvertToBinary([odd, odd, odd], new(3, 1, 1));
        Assert.Equal(4, again.Datas!.Length);
    }
}

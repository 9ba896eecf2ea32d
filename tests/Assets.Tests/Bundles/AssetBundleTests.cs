/*
 * Opens asset bundles from files and memory and checks how their assets are found, shared, loaded
 * asynchronously and destroyed. Two small bundles, built once by BundleFile.Write, serve as input;
 * an asset in the first refers to one in the second. Tests pass the bundles they open to
 * UnloadAfterTest, and Dispose unloads those that remain before the base class cleans up.
 * Asynchronous requests advance through RunUntil, which polls the asset system and runs frames.
 */
using System.Text;
using Engine;

namespace Assets.Tests.Bundles;

public sealed class AssetBundleTests : AssetTest
{
    /// <summary>
    /// The pebble refers to the peak in the other bundle, so its reference resolves only while that
    /// bundle is open too.
    /// </summary>
    static readonly byte[] stones = BundleFile.Write([
        ("stones/pebble.json", Encoding.UTF8.GetBytes(Rock.Text(1, "mountains/peak.json"))),
        ("stones/boulder.json", Encoding.UTF8.GetBytes(Rock.Text(2))),
        ("stones/list.txt", "pebble, boulder"u8.ToArray()),
    ]);

    static readonly byte[] mountains = BundleFile.Write([("mountains/peak.json", Encoding.UTF8.GetBytes(Rock.Text(9)))]);

    readonly List<AssetBundle> openBundles = [];

    /// <summary>
    /// Skips bundles that the test has unloaded itself. The rest must be unloaded before the base
    /// class disposes the asset system and the folder that holds their files.
    /// </summary>
    public override void Dispose()
    {
        foreach (var bundle in openBundles.Where(bundle => bundle.Exists()))
            bundle.Unload(true);
        base.Dispose();
    }

    [Fact]
    public void AssetsLoadFromBundleInsideLargerFile()
    {
        // The bundle starts at byte 12345 and is followed by 99 unrelated bytes, so offsets inside
        // it must count from its own start.
        string file = Folder.WriteFile("file", [.. new byte[12345], .. stones, .. new byte[99]]);
        AssetBundle bundle = UnloadAfterTest(AssetBundle.LoadFromFile(file, 12345));
        UnloadAfterTest(AssetBundle.LoadFromMemory(mountains));

        Rock pebble = bundle.LoadAsset<Rock>("pebble")!;
        Assert.Equal((1, 9), (pebble.weight, pebble.next!.weight));
        Assert.Same(pebble, bundle.LoadAsset<Rock>("stones/pebble.json"));
        Assert.Same(pebble, Resources.Load<Rock>("stones/pebble"));
        Assert.Same(pebble, bundle.LoadAssetAsync("pebble", typeof(Rock)).asset);
        // The text file is left out because of its type, and the peak because it belongs to the
        // other bundle.
        Assert.Equal([1, 2], bundle.LoadAllAssets(typeof(Rock)).Select(asset => ((Rock)asset).weight));
        // A wrong type and an unknown name both give null without an error, as the test takes no
        // logged problem.
        Assert.Null(bundle.LoadAsset("pebble", typeof(SceneObject)));
        Assert.Null(bundle.LoadAsset("gravel", typeof(Rock)));
        string? list = null;
        var thread = new Thread(() => list = bundle.LoadAsset<TextAsset>("list")!.text);
        thread.Start();
        thread.Join();
        Assert.Equal("pebble, boulder", list);

        bundle.Unload(unloadAllLoadedObjects: false);
        Assert.True(pebble.Exists());
        Assert.False(bundle.Exists());
        // The pebble still exists, but its path can no longer be found once the bundle is closed.
        Assert.Null(Resources.Load<Rock>("stones/pebble"));
    }

    [Fact]
    public void UnloadDestroysAssetsWithLastOpenBundle()
    {
        string file = Folder.WriteFile("file", stones);
        AssetBundle bundle = UnloadAfterTest(AssetBundle.LoadFromFile(file));
        Rock boulder = bundle.LoadAsset<Rock>("boulder")!;
        // Opening the same file again gives a second bundle that shares the loaded objects.
        // Unloading the first one must therefore leave the boulder alive.
        AssetBundle sameBundle = UnloadAfterTest(AssetBundle.LoadFromFile(file));
        Assert.Same(boulder, sameBundle.LoadAsset<Rock>("boulder"));
        bundle.Unload(unloadAllLoadedObjects: true);
        Assert.True(boulder.Exists());
        sameBundle.Unload(unloadAllLoadedObjects: true);
        Assert.False(boulder.Exists());
    }

    [Fact]
    public void ReplacedFileOpensAsNewBundle()
    {
        string file = Folder.WriteFile("file", stones);
        AssetBundle oldBundle = UnloadAfterTest(AssetBundle.LoadFromFile(file));
        // Puts another file under the same path while the old bundle is open. The old bundle loads
        // its boulder only afterwards and must still get the former content.
        File.Move(Folder.WriteFile("new", mountains), file, overwrite: true);
        Assert.Equal(9, UnloadAfterTest(AssetBundle.LoadFromFile(file)).LoadAsset<Rock>("peak")!.weight);
        Assert.Equal(2, oldBundle.LoadAsset<Rock>("boulder")!.weight);
    }

    [Fact]
    public void AsyncRequestsCompleteInLaterFrames()
    {
        AssetBundleCreateRequest openRequest = AssetBundle.LoadFromFileAsync(Folder.WriteFile("file", stones));
        RunUntil(() => openRequest.isDone);
        AssetBundle bundle = UnloadAfterTest(openRequest.assetBundle);
        AssetBundleRequest boulderRequest = bundle.LoadAssetAsync("boulder", typeof(Rock));
        AssetBundleRequest textRequest = bundle.LoadAllAssetsAsync(typeof(TextAsset));
        // No frame has run since the request, so it must still be pending.
        Assert.False(boulderRequest.isDone);
        RunUntil(() => boulderRequest.isDone && textRequest.isDone);
        Assert.Equal(2, ((Rock)boulderRequest.asset!).weight);
        // Each of the three files can be loaded as text, including the two that hold rocks.
        Assert.Equal(3, textRequest.allAssets.Length);

        // Reading the result of a pending request completes it immediately, without a frame.
        AssetBundle mountain = UnloadAfterTest(AssetBundle.LoadFromFileAsync(Folder.WriteFile("peak", mountains)).assetBundle);
        Assert.Single(mountain.LoadAllAssetsAsync(typeof(Rock)).allAssets);
    }

    /// <summary>
    /// If a bundle is unloaded while an asset is being loaded from it, the result is null. No missing reference is logged,
    /// although the asset refers to an unavailable bundle.
    /// </summary>
    [Fact]
    public void AsyncLoadReturnsNullIfBundleIsUnloaded()
    {
        AssetBundle bundle = UnloadAfterTest(AssetBundle.LoadFromFile(Folder.WriteFile("file", stones)));
        AssetBundleRequest pebble = bundle.LoadAssetAsync("pebble", typeof(Rock));
        // No frame runs between the request and this call, so the unload comes before the load can
        // finish.
        bundle.Unload(true);
        RunUntil(() => pebble.isDone);
        Assert.Null(pebble.asset);
        Assert.Empty(TakeProblems());
    }

    [Fact]
    public void DamagedBundlesAreRejectedWithError()
    {
        // The fixed seed repeats the same damage in each run.
        var random = new System.Random(1);
        for (int iteration = 0; iteration < 300; iteration++)
        {
            byte[] damaged = [.. stones];
            // The header takes 20 bytes and the file list 91, so the first 100 bytes lie before
            // any asset content. The XOR value is never 0, so the byte really changes.
            damaged[random.Next(100)] ^= (byte)random.Next(1, 256);
            // A changed name or offset may remain unnoticed, but loading the bundle must not fail in any other way.
            if (AssetBundle.LoadFromMemory(damaged) is { } bundle)
                UnloadAfterTest(bundle).Unload(true);
            // The upper limit is exclusive, so at least the last byte is missing, and the input
            // may even be empty.
            Assert.Null(AssetBundle.LoadFromMemory(stones[..random.Next(stones.Length)]));
        }
        Assert.Null(AssetBundle.LoadFromFile("/none/such"));
        // Each message must begin with its source, either "memory" or the path of the file.
        Assert.All(TakeProblems(), problem => Assert.Matches("^(memory|/none/such): ", problem));
    }

    /// <summary>
    /// Players keep bundles that earlier versions downloaded. If this test fails, the client can no longer open them: undo the
    /// change, or also read the old format and increase the version. Do not adapt the expected bytes.
    /// </summary>
    [Fact]
    public void BundleFormatIsUnchanged() =>
        Assert.Equal(
            "56424E44"
                + "01000000"
                + "2500000000000000"
                + "0F000000" // "VBND", version, total length, length of the file list
                + "02612F"
                + "2300000000000000"
                + "02000000", // path, offset, length
            Convert.ToHexString(BundleFile.Write([("a/", "xy"u8.ToArray())]))[..70]
        );

    /// <summary>
    /// Returns its argument, so that a call that opens a bundle can be wrapped where it stands.
    /// </summary>
    AssetBundle UnloadAfterTest(AssetBundle? bundle)
    {
        openBundles.Add(bundle!);
        return bundle!;
    }
}

using System.Text;
using Engine;

namespace Assets.Tests.Bundles;

public sealed class AssetBundleTests : AssetTest
{
    static readonly byte[] stones = BundleFile.Write([
        ("stones/pebble.json", Encoding.UTF8.GetBytes(Rock.Text(1, "mountains/peak.json"))),
        ("stones/boulder.json", Encoding.UTF8.GetBytes(Rock.Text(2))),
        ("stones/list.txt", "pebble, boulder"u8.ToArray()),
    ]);

    static readonly byte[] mountains = BundleFile.Write([("mountains/peak.json", Encoding.UTF8.GetBytes(Rock.Text(9)))]);

    readonly List<AssetBundle> opened = [];

    public override void Dispose()
    {
        foreach (var bundle in opened.Where(bundle => bundle.Exists()))
            bundle.Unload(true);
        base.Dispose();
    }

    [Fact]
    public void AssetsComeOutOfABundleThatLiesInALargerFile()
    {
        string file = Folder.File("file", [.. new byte[12345], .. stones, .. new byte[99]]);
        AssetBundle bundle = Keep(AssetBundle.LoadFromFile(file, 12345));
        Keep(AssetBundle.LoadFromMemory(mountains));

        Rock pebble = bundle.LoadAsset<Rock>("pebble")!;
        Assert.Equal((1, 9), (pebble.weight, pebble.next!.weight));
        Assert.Same(pebble, bundle.LoadAsset<Rock>("stones/pebble.json"));
        Assert.Same(pebble, Resources.Load<Rock>("stones/pebble"));
        Assert.Same(pebble, bundle.LoadAssetAsync("pebble", typeof(Rock)).asset);
        Assert.Equal([1, 2], bundle.LoadAllAssets(typeof(Rock)).Select(asset => ((Rock)asset).weight));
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
        Assert.Null(Resources.Load<Rock>("stones/pebble"));
    }

    [Fact]
    public void UnloadingWithItsObjectsDestroysThemWhenNobodyElseHasTheBundleOpen()
    {
        string file = Folder.File("file", stones);
        AssetBundle bundle = Keep(AssetBundle.LoadFromFile(file));
        Rock boulder = bundle.LoadAsset<Rock>("boulder")!;
        AssetBundle same = Keep(AssetBundle.LoadFromFile(file));
        Assert.Same(boulder, same.LoadAsset<Rock>("boulder"));
        bundle.Unload(unloadAllLoadedObjects: true);
        Assert.True(boulder.Exists());
        same.Unload(unloadAllLoadedObjects: true);
        Assert.False(boulder.Exists());
    }

    [Fact]
    public void AFileInThePlaceOfAnOpenOneIsAnotherBundle()
    {
        string file = Folder.File("file", stones);
        AssetBundle old = Keep(AssetBundle.LoadFromFile(file));
        File.Move(Folder.File("new", mountains), file, overwrite: true);
        Assert.Equal(9, Keep(AssetBundle.LoadFromFile(file)).LoadAsset<Rock>("peak")!.weight);
        Assert.Equal(2, old.LoadAsset<Rock>("boulder")!.weight);
    }

    [Fact]
    public void WhatIsAskedForInTheBackgroundArrivesWithLaterFrames()
    {
        AssetBundleCreateRequest opening = AssetBundle.LoadFromFileAsync(Folder.File("file", stones));
        RunUntil(() => opening.isDone);
        AssetBundle bundle = Keep(opening.assetBundle);
        AssetBundleRequest one = bundle.LoadAssetAsync("boulder", typeof(Rock));
        AssetBundleRequest all = bundle.LoadAllAssetsAsync(typeof(TextAsset));
        Assert.False(one.isDone);
        RunUntil(() => one.isDone && all.isDone);
        Assert.Equal(2, ((Rock)one.asset!).weight);
        Assert.Equal(3, all.allAssets.Length);

        // Reading the result of a pending request completes it immediately, without a frame.
        AssetBundle mountain = Keep(AssetBundle.LoadFromFileAsync(Folder.File("peak", mountains)).assetBundle);
        Assert.Single(mountain.LoadAllAssetsAsync(typeof(Rock)).allAssets);
    }

    /// <summary>No missing reference is logged either, although the pebble refers to an unavailable bundle.</summary>
    [Fact]
    public void ABundleThatIsClosedWhileItLoadsGivesNothing()
    {
        AssetBundle bundle = Keep(AssetBundle.LoadFromFile(Folder.File("file", stones)));
        AssetBundleRequest pebble = bundle.LoadAssetAsync("pebble", typeof(Rock));
        bundle.Unload(true);
        RunUntil(() => pebble.isDone);
        Assert.Null(pebble.asset);
        Assert.Empty(TakeProblems());
    }

    [Fact]
    public void WhatIsNoWholeBundleIsNone()
    {
        var random = new System.Random(1);
        for (int round = 0; round < 300; round++)
        {
            byte[] damaged = [.. stones];
            damaged[random.Next(100)] ^= (byte)random.Next(1, 256);
            // A changed name or offset may remain unnoticed, but loading the bundle must not fail in any other way.
            if (AssetBundle.LoadFromMemory(damaged) is { } bundle)
                Keep(bundle).Unload(true);
            Assert.Null(AssetBundle.LoadFromMemory(stones[..random.Next(stones.Length)]));
        }
        Assert.Null(AssetBundle.LoadFromFile("/none/such"));
        Assert.All(TakeProblems(), problem => Assert.Matches("^(memory|/none/such): ", problem));
    }

    /// <summary>
    /// Players keep bundles that earlier versions downloaded. If this test fails, the client can no longer open them: undo the
    /// change, or also read the old format and increase the version. Do not adapt the expected bytes.
    /// </summary>
    [Fact]
    public void ABundleIsTheseBytes() =>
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

    AssetBundle Keep(AssetBundle? bundle)
    {
        opened.Add(bundle!);
        return bundle!;
    }
}

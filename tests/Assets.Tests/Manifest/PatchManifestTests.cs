/*
 * Pins the stored text formats of the patch manifest, the app build record and the patch version,
 * and checks how manifest entries resolve to bundles. StoredManifest feeds most of this: it is
 * parsed, written back and compared byte for byte, queried by path, and cut short to provoke parse
 * errors. The IDs in it are list positions, so reordering BundleList or GroupName changes the
 * expected lookups. Lookups that miss are checked through both their return value and the captured
 * log.
 */
using System.Text.Json;
using Ambrix.AssetBundles;
using Tests;

namespace Assets.Tests.Manifest;

public class PatchManifestTests
{
    /// <summary>
    /// Servers publish this text and earlier versions have stored it. If this test fails, the client can no longer read it:
    /// undo the change. Do not adapt the expected text.
    /// </summary>
    const string StoredManifest =
        """{"ResourceVersion":7,"BuildinTags":";base;;ui;","AssetList":["""
        + """{"AssetPath":"Assets/Package/a.mat","BundleID":2,"DependIDs":[0,7,1],"GroupID":-1},"""
        + """{"AssetPath":"Assets/Package/b.mat","BundleID":0,"DependIDs":[],"GroupID":0}]"""
        + ""","GroupName":["first"],"BundleList":["""
        + """{"BundleName":"ui","Hash":"h0","CRC":"c","SizeBytes":5000000000,"Version":1,"Tags":["x","y"],"Flags":2,"GroupIDs":[0]},"""
        + """{"BundleName":"scene","Hash":"h1","CRC":"","SizeBytes":1,"Version":1,"Tags":[],"Flags":1,"GroupIDs":[]},"""
        + """{"BundleName":"mats","Hash":"h2","CRC":"","SizeBytes":1,"Version":1,"Tags":[],"Flags":0,"GroupIDs":[]}]"""
        + ""","RawAssetList":[{"AssetName":"r","Hash":"h","CRC":"","SizeBytes":2,"Version":1,"Tags":[]}]"""
        + ""","ScriptList":[{"AssetPath":"s.py","Hash":"h","CRC":"","SizeBytes":3,"Version":1,"Tags":[]}]}""";

    [Fact]
    public void ManifestRoundTripIsUnchanged()
    {
        using var folder = new TempDirectory();
        var manifest = PatchManifest.Deserialize(StoredManifest);
        // The target lies in a subfolder that the test does not create itself, so Serialize has to
        // cope with that.
        PatchManifest.Serialize(folder["new/PatchManifest.bytes"], manifest);
        Assert.Equal(StoredManifest, File.ReadAllText(folder["new/PatchManifest.bytes"]));
        // ReadAllText strips a byte order mark, so the text comparison would not notice one; the
        // first raw byte does.
        Assert.Equal((byte)'{', File.ReadAllBytes(folder["new/PatchManifest.bytes"])[0]);
        // The recursive listing shows that saving leaves no temporary file beside the manifest.
        Assert.Equal(
            ["new/PatchManifest.bytes"],
            Directory
                .GetFiles(folder.Path, "*", SearchOption.AllDirectories)
                .Select(path => Path.GetRelativePath(folder.Path, path))
        );
    }

    [Fact]
    public void BundlesAndDependenciesAreFoundByPath()
    {
        var manifest = PatchManifest.Deserialize(StoredManifest);
        using var log = new LogCapture();
        Assert.Equal("mats", manifest.GetAssetBundleName("Assets/Package/a.mat"));
        Assert.Equal("", manifest.GetAssetBundleName("unknown"));
        // DependIDs is [0,7,1]: 0 gives "ui", 7 lies outside the three bundles and is skipped with
        // a warning, and 1 gives "scene". The order of the IDs is kept.
        Assert.Equal(["ui", "scene"], manifest.GetAllDependencies("Assets/Package/a.mat"));
        Assert.Equal(["Invalid depend id : 7 Asset path : Assets/Package/a.mat"], log.Warnings);
        Assert.Empty(manifest.GetAllDependencies("unknown"));
        // The log also covers the earlier GetAssetBundleName("unknown"), so the single error shows
        // that only the dependency lookup reports an unknown path.
        Assert.Equal(["Not found asset path in patch manifest : unknown"], log.Errors);

        Assert.Equal(["Assets/Package/b.mat"], manifest.groupMapping["first"]);
        // The stored value ";base;;ui;" has empty pieces at both ends and in the middle, and they
        // are dropped.
        Assert.Equal(["base", "ui"], manifest.GetBuildinTags());
        // "ui" has Flags 2, the build-in bit alone, while "scene" has Flags 1, the encrypted bit
        // alone. Its size does not fit in 32 bits.
        Assert.True(manifest.FindBundle("ui") is { IsBuildin: true, IsEncrypted: false, SizeBytes: 5_000_000_000 });
        Assert.True(manifest.FindBundle("scene") is { IsBuildin: false, IsEncrypted: true });
        Assert.Null(manifest.FindBundle("unknown"));
        // One common tag is enough: the bundle has "x" and "y", and "z" matches nothing.
        Assert.True(manifest.FindBundle("ui")!.HasTag(["z", "y"]));
        Assert.True(manifest.DebugCheckAssetInPart("Assets/Package/b.mat", 0));
        Assert.False(manifest.DebugCheckAssetInPart("Assets/Package/b.mat", -1));
    }

    /// <summary>
    /// The script case lists two empty paths before the repeated "s". The message names "s", so
    /// repeated empty paths are accepted.
    /// </summary>
    [Theory]
    [InlineData("""{"AssetList":[{"AssetPath":"a"},{"AssetPath":"a"}]}""", "Asset path have existed : a")]
    [InlineData(
        """{"ScriptList":[{"AssetPath":""},{"AssetPath":""},{"AssetPath":"s"},{"AssetPath":"s"}]}""",
        "Asset path have existed : s"
    )]
    public void DuplicatePathIsRejected(string json, string message) =>
        Assert.Equal(message, Assert.Throws<InvalidDataException>(() => PatchManifest.Deserialize(json)).Message);

    [Fact]
    public void TruncatedManifestIsRejected()
    {
        // The loop starts with the empty string and stops before the full length, so each prefix
        // lacks at least the closing brace.
        for (int length = 0; length < StoredManifest.Length; length += 7)
            Assert.Throws<JsonException>(() => PatchManifest.Deserialize(StoredManifest[..length]));
    }

    [Fact]
    public void BuildRecordFormatsAreUnchanged()
    {
        using var folder = new TempDirectory();
        AppBuildConst.Serialize(folder["build"], new(3, "Release", "https://x/?a&b", true, false, "cn"));
        // 4,000,000,000 exceeds the range of int, so game_version needs a wider type.
        PatchVersion.Serialize(folder["version"], new(4_000_000_000, "hash", "launch"));
        // The "&" must stay literal; the default encoder of System.Text.Json would write it as an
        // escape sequence.
        Assert.Equal(
            """{"Version":3,"BranchName":"Release","PatchURL":"https://x/?a&b","IsLoadFromStreamAssets":true,"IsDownLoadPatch":false,"Region":"cn"}""",
            File.ReadAllText(folder["build"])
        );
        Assert.Equal(
            """{"game_version":4000000000,"min_engine_version":0,"PatchMd5":"hash","Launch":"launch"}""",
            File.ReadAllText(folder["version"])
        );
        Assert.True(
            AppBuildConst.Deserialize(File.ReadAllText(folder["build"])) is { Version: 3 } build
                && !build.IsOversea()
                && !build.IsDebug()
        );
        Assert.Equal(4_000_000_000, PatchVersion.Deserialize(File.ReadAllText(folder["version"])).game_version);
    }

    [Fact]
    public void BundleFlagsSetTheirBits()
    {
        var bundle = new PatchBundle();
        bundle.SetFlagsValue(isEncrypted: true, isBuildin: true);
        Assert.Equal(3, bundle.Flags);
        // The same bundle is reused, going from 3 to 2, so a false argument must clear its bit and
        // not merely leave it alone.
        bundle.SetFlagsValue(isEncrypted: false, isBuildin: true);
        Assert.Equal(2, bundle.Flags);
        // Valid bits are 0 to 31. A C# shift of a 32-bit value uses only the low five bits of the
        // count, so an unchecked 32 would act like 0.
        Assert.Throws<ArgumentOutOfRangeException>(() => new BitMask32().Test(32));
    }
}

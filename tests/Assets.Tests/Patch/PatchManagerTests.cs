/*
 * Checks where PatchManager finds a bundle when several stores hold it, that names from a manifest
 * cannot point outside their folder, and that stores survive a cleared sandbox. The tests share
 * the PatchManager singleton, so the constructor and Dispose reset it around each test. Locate
 * gathers the results of one lookup into a tuple, and CreateStore gives each store a different
 * member offset, so that the offset reveals which store answered.
 */
using Ambrix.AssetBundles;
using Engine;
using Tests;

namespace Assets.Tests.Patch;

public sealed class PatchManagerTests : IDisposable
{
    readonly TempDirectory folder = new();
    readonly PatchManager patches = PatchManager.Instance;

    public PatchManagerTests()
    {
        ClearPatches();
        // Bundle "a" is stored under its hash "ha", and that is the name the stores are searched
        // for. Bundle "up" has a hash that climbs out of its folder. Asset "x" lives in "a" and
        // depends on "up".
        patches._localPatchManifest = PatchManifest.Deserialize(
            """
            {"BundleList":[{"BundleName":"a","Hash":"ha"},{"BundleName":"up","Hash":"../secret"}],
             "AssetList":[{"AssetPath":"x","BundleID":0,"DependIDs":[1]}],"GroupName":["g"]}
            """
        );
    }

    public void Dispose()
    {
        ClearPatches();
        folder.Dispose();
    }

    /// <summary>Adds the locations that can contain a bundle, from the lowest to the highest priority.</summary>
    [Fact]
    public void BundleIsTakenFromLocationWithHighestPriority()
    {
        // A name missing from the manifest gives NONE, whereas a listed bundle that no location
        // holds gives WEB and must be downloaded.
        Assert.Equal((EAssetLocation.NONE, null, 0ul, false), Locate("unknown"));
        Assert.Equal((EAssetLocation.WEB, null, 0ul, true), Locate("a"));
        Assert.False(patches.CheckWebContent("a", out _, out _));

        // The first store lacks "ha", so the search continues. Two stores then share the key
        // "dlc", and the one added first wins, with offset 100 rather than 200.
        patches.AddDlcVFS("empty", CreateStore("dlc0", 0));
        patches.AddDlcVFS("dlc", CreateStore("dlc1", 100, "ha"));
        patches.AddDlcVFS("dlc", CreateStore("dlc2", 200, "ha"));
        Assert.Equal((EAssetLocation.SDCARD, folder["dlc1.npk"], 100ul, false), Locate("a"));

        patches._BuildInVFS = CreateStore("builtin", 300, "ha");
        Assert.Equal(
            (EAssetLocation.BUILTIN, $"{Application.streamingAssetsPath}/{folder["builtin.npk"]}", 300ul, false),
            Locate("a")
        );
        // CheckWebContent still reports the DLC copy at offset 100, although the built-in store
        // now takes precedence in GetAssetBundleInfo.
        Assert.True(patches.CheckWebContent("a", out ulong offset, out string? path));
        Assert.Equal((100ul, folder["dlc1.npk"]), (offset, path));

        patches._VFS = CreateStore("downloaded", 400, "ha");
        Assert.Equal((EAssetLocation.SDCARD, folder["downloaded.npk"], 400ul, false), Locate("a"));

        // Setting the extra folder changes nothing until it contains a file named after the hash.
        // That file is the whole bundle, hence offset 0.
        patches.SetExtraResourceDir(folder["extra"]);
        Assert.Equal(EAssetLocation.SDCARD, Locate("a").Location);
        folder.WriteFile("extra/ha", "x"u8);
        Assert.Equal((EAssetLocation.DEBUG, folder["extra/ha"], 0ul, false), Locate("a"));
    }

    [Fact]
    public void ManifestNamesCannotLeaveTheirFolder()
    {
        folder.WriteFile("secret", "x"u8);
        patches.SetExtraResourceDir(folder["extra"]);
        // With the folder present, "extra/../secret" would resolve to the existing file, so the
        // WEB result shows that the name was refused and not merely absent.
        Directory.CreateDirectory(folder["extra"]);
        Assert.Equal(EAssetLocation.WEB, Locate("up").Location);

        string sandbox = Application.persistentDataPath + "/Sandbox/";
        Assert.Equal(sandbox, AssetPathHelper.MakePersistentLoadPath(""));
        Assert.Equal(sandbox + "Cache/ha", PatchHelper.MakeSandboxCacheFilePath("ha"));
        // The second path enters a folder before climbing out. The third resolves to a sibling
        // whose name begins with "Sandbox", which a prefix comparison without the trailing
        // separator would accept.
        Assert.All(
            ["../x", "a/../../x", "../Sandbox2/x"],
            path => Assert.Throws<ArgumentException>(() => AssetPathHelper.MakePersistentLoadPath(path))
        );
        // A cache name must be a single, non-empty file name, and a backslash counts as a
        // separator too.
        Assert.All(
            ["..", "a/b", "", "a\\b"],
            name => Assert.Throws<ArgumentException>(() => PatchHelper.MakeSandboxCacheFilePath(name))
        );
        Assert.Throws<ArgumentException>(() => AssetPathHelper.MakeStreamingLoadPath("../settings.json"));
    }

    /// <summary>
    /// After all downloaded files were deleted, the bundles of an open store must be downloaded again, and the store must keep
    /// the new downloads.
    /// </summary>
    [Fact]
    public void ClearedSandboxIsEmptyAndUsable()
    {
        patches._VFS = Open("hlres");
        patches.AddDlcVFS("further", Open("hlres2"));
        PatchHelper.ClearSandbox();
        Assert.False(Directory.Exists(AssetPathHelper.MakePersistentLoadPath("")));
        // The open stores must forget their members along with the deleted files, or the lookup
        // would still return a location in the sandbox.
        Assert.Equal(EAssetLocation.WEB, Locate("a").Location);

        patches.AddDlcVFS("further", Open("hlres2"));
        Assert.Equal(EAssetLocation.SDCARD, Locate("a").Location);
        PatchHelper.ClearSandbox();
        // This store object was opened before both clearings and is not reopened, so AddFile has
        // to create its files again. It returns the size of the member, one byte.
        Assert.Equal(1, patches._VFS.AddFile("ha", folder["member"]));
        using (var reopened = new ReadOnlyFile(AssetPathHelper.MakePersistentLoadPath("hlres")))
            Assert.True(reopened.Contains("ha"));
        // The sandbox lies outside the temporary folder, so it has to be emptied separately.
        PatchHelper.ClearSandbox();

        PackedFile Open(string name)
        {
            var store = new PackedFile(AssetPathHelper.MakePersistentLoadPath(name));
            store.AddFile("ha", folder.WriteFile("member", "x"u8));
            return store;
        }
    }

    [Fact]
    public void ManifestListsMissingGroupFiles()
    {
        PatchManifest manifest = patches._localPatchManifest;
        manifest.groupMapping["g"] = ["x"];
        patches._BuildInVFS = CreateStore("builtin", 0, "ha");
        // "x" needs bundle 0, which the built-in store holds as "ha", and bundle 1, which is
        // nowhere local, so only "up" is listed.
        Assert.Equal(["up"], manifest.CheckLocalGroupFiles("g")!);
        // An unknown group gives null, which callers must tell apart from a list.
        Assert.Null(manifest.CheckLocalGroupFiles("unknown"));
        Assert.True(manifest.CheckFileInLocal(99));
    }

    (EAssetLocation Location, string? Path, ulong Offset, bool IsDownload) Locate(string bundle)
    {
        EAssetLocation kind = patches.GetAssetBundleInfo(bundle, out ulong offset, out string? path, out bool isDownload);
        return (kind, path, offset, isDownload);
    }

    /// <summary>Creates a store whose members start at the given offset.</summary>
    PackedFile CreateStore(string name, int offset, params string[] members)
    {
        var store = new PackedFile(folder[name]);
        // The filler member occupies the first bytes of the data file, so the next member starts
        // exactly at the offset, for example at 100 after 100 filler bytes.
        store.AddFile("before", folder.WriteFile("before", new byte[offset]));
        foreach (string member in members)
            store.AddFile(member, folder.WriteFile("member", "x"u8));
        return store;
    }

    void ClearPatches()
    {
        patches._localPatchManifest = new();
        patches._VFS = patches._BuildInVFS = null;
        patches._DlcVFS.Clear();
        patches.ExtraPath = null;
    }
}

/*
 * Takes one cache record through saving, reloading, clearing and damage in the sandbox folder,
 * each step building on the files left by the one before.
 */
using Ambrix.AssetBundles;

namespace Assets.Tests.Patch;

public class PatchCacheTests
{
    [Fact]
    public void CacheRecordIsStoredAndClearedWithItsFiles()
    {
        PatchHelper.ClearSandbox();
        var cache = PatchCache.LoadCache();
        Assert.False(PatchHelper.CheckSandboxCacheFileExist());

        cache.InitAppVersion("1.2");
        cache.CacheDownloadPatchFiles(["a", "b", "a"]);
        // The old write time serves as a marker: adding only known hashes must not rewrite the
        // file, or the time would change.
        File.SetLastWriteTimeUtc(PatchHelper.GetSandboxCacheFilePath(), DateTime.UnixEpoch);
        cache.CacheDownloadPatchFiles(["b", "a"]);
        Assert.Equal(DateTime.UnixEpoch, File.GetLastWriteTimeUtc(PatchHelper.GetSandboxCacheFilePath()));
        cache.CacheDownloadPatchFile("c");
        Assert.Equal(
            """{"CacheAppVersion":"1.2","CachedFileHashList":["a","b","c"]}""",
            File.ReadAllText(PatchHelper.GetSandboxCacheFilePath())
        );
        Assert.True(PatchCache.LoadCache().Contains("c"));

        string cached = PatchHelper.MakeSandboxCacheFilePath("a");
        AssetPathHelper.CreateFileDirectory(cached);
        AssetPathHelper.CreateEmptyFile(cached);
        cache.ClearCache();
        Assert.False(PatchHelper.CheckSandboxCacheFilePath("a"));
        Assert.False(cache.Contains("a"));

        // The JSON breaks off inside a string; loading must then yield an empty record instead of
        // throwing.
        File.WriteAllText(PatchHelper.GetSandboxCacheFilePath(), """{"CacheAppVersion":"1.""");
        Assert.Equal("", PatchCache.LoadCache().CacheAppVersion);
    }
}

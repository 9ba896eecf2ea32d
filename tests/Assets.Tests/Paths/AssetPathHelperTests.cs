/*
 * Checks the return values and side effects of moving and copying files, and that directory names
 * come out with forward slashes.
 */
using Ambrix.AssetBundles;
using Tests;

namespace Assets.Tests.Paths;

public class AssetPathHelperTests
{
    [Fact]
    public void MoveReplacesExistingFile()
    {
        using var folder = new TempDirectory();
        using var log = new LogCapture();
        string from = folder.WriteFile("from", "new"u8);
        string to = folder.WriteFile("deep/to", "old"u8);
        Assert.True(AssetPathHelper.RenameAssetPath(from, to));
        Assert.Equal("new", File.ReadAllText(to));
        // The logged text says that the file existed before and is now being deleted.
        Assert.Equal(["文件之前存在，现在直接删除掉 " + to], log.Warnings);
        // The first move consumed the source, so repeating it returns false.
        Assert.False(AssetPathHelper.RenameAssetPath(from, to));
        Assert.True(AssetPathHelper.CopyAssetPath(to, from, overwrite: false));
        // The target exists by now; without overwriting, the call still returns true.
        Assert.True(AssetPathHelper.CopyAssetPath(to, from, overwrite: false));
    }

    [Theory]
    [InlineData("a/b/c.txt", "a/b")]
    [InlineData(@"a\b\c.txt", "a/b")]
    [InlineData("c.txt", "")]
    public void DirectoryIsFoundForAnySeparator(string path, string folder) =>
        Assert.Equal(folder, AssetPathHelper.GetDirectory(path));
}

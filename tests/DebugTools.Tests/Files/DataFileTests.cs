using Engine;
using EngineTests;
using Tests;
using VoskEngine;

namespace DebugToolsTests.Files;

public sealed class DataFileTests : EngineTest
{
    static readonly string dataDirectory = Application.persistentDataPath;

    [Fact]
    public void ValuesAreSavedAsText()
    {
        UserDataUtils values = UserDataUtils.Instance;
        Assert.ThrowsAny<IOException>(() => values.Save("", 5));
        values.Save(@"Setting\Sound", 5);
        values.Save(@"Setting\Sound", 0.5f);
        Assert.Contains("has been Add", TakeProblem());
        Assert.Equal("0.5", values.Read("Setting/Sound"));
        Assert.Equal(
            """{"keys":"Setting\\Sound","values":"0.5"}""",
            File.ReadAllText(Path.Combine(dataDirectory, "DUD/Setting/Sound"))
        );
        values.Save("Bytes", "ü"u8.ToArray());
        Assert.Equal("ü", values.Read("Bytes"));
        Assert.Equal("", values.Read("Never/Saved"));
        Assert.False(Directory.Exists(Path.Combine(dataDirectory, "DUD/Never")));
        File.WriteAllText(Path.Combine(dataDirectory, "DUD/Broken"), "{");
        Assert.Equal("", values.Read("Broken"));
    }

    [Fact]
    public void ClearingStorageKeepsOtherFiles()
    {
        string[] files =
        [
            "a.data",
            "b.db",
            "c.DB",
            "d.txt",
            "settings.json",
            "Account/profile.json",
            "XStorageData/e",
            "Ambrix/library.zip",
        ];
        foreach (string file in files)
        {
            Directory.CreateDirectory(Path.GetDirectoryName(Path.Combine(dataDirectory, file))!);
            File.WriteAllText(Path.Combine(dataDirectory, file), "{}");
        }
        using var outside = new TempDirectory();
        string outsideFile = outside.WriteFile("other", ""u8);
        CreateLink("link", outside.Path);
        StorageUtil.ClearAllFiles();
        Assert.Equal(["c.DB", "d.txt", "settings.json", "Account/profile.json", "Ambrix/library.zip"], GetRemainingFiles());
        StorageUtil.ClearDBByPath(dataDirectory + "/nothing");
        StorageUtil.ClearDBByPath("d.txt");
        Assert.Throws<UnauthorizedAccessException>(() => StorageUtil.ClearDBByPath(""));
        Assert.Equal(["c.DB", "settings.json", "Account/profile.json", "Ambrix/library.zip"], GetRemainingFiles());
        StorageUtil.ClearDBByPath(dataDirectory);
        Assert.Equal(["settings.json", "Account/profile.json", "Ambrix/library.zip"], GetRemainingFiles());
        Assert.False(Path.Exists(Path.Combine(dataDirectory, "link")));
        Assert.True(File.Exists(outsideFile));
        File.Delete(Path.Combine(dataDirectory, "settings.json"));

        IEnumerable<string> GetRemainingFiles() => files.Where(file => File.Exists(Path.Combine(dataDirectory, file)));
    }

    [Theory]
    [InlineData("../outside")]
    [InlineData("a/../../outside")]
    [InlineData("/etc/hostname")]
    [InlineData("link/outside")]
    [InlineData("circle/outside")]
    [InlineData("Account/profile.json")]
    [InlineData("x/../settings.json")]
    [InlineData("no\0path")]
    public void ProtectedAndOutsidePathsAreRejected(string path)
    {
        CreateLink("link", Path.GetTempPath());
        CreateLink("circle", Path.Combine(dataDirectory, "circle"));
        Assert.Throws<UnauthorizedAccessException>(() => ClientDirectories.GetWritablePath(path));
        Assert.Throws<UnauthorizedAccessException>(() => ClientDirectories.GetReadablePath(path));
        File.Delete(Path.Combine(dataDirectory, "link"));
        File.Delete(Path.Combine(dataDirectory, "circle"));
    }

    [Fact]
    public void ContentIsReadOnly()
    {
        string file = Path.Combine(Application.streamingAssetsPath, "settings.json");
        Assert.Equal(file, ClientDirectories.GetReadablePath(file));
        Assert.Throws<UnauthorizedAccessException>(() => ClientDirectories.GetWritablePath(file));
        Assert.Equal(dataDirectory, ClientDirectories.GetReadablePath(dataDirectory));
        Assert.Throws<UnauthorizedAccessException>(() => ClientDirectories.GetWritablePath(dataDirectory));
    }

    static void CreateLink(string name, string target)
    {
        string path = Path.Combine(dataDirectory, name);
        File.Delete(path);
        File.CreateSymbolicLink(path, target);
    }
}

using Engine;
using EngineTests;
using Tests;
using VoskEngine;

namespace DebugToolsTests.Files;

public sealed class DataFileTests : EngineTest
{
    static readonly string data = Application.persistentDataPath;

    [Fact]
    public void ValuesAreKeptAsTexts()
    {
        UserDataUtils values = UserDataUtils.Instance;
        Assert.ThrowsAny<IOException>(() => values.Save("", 5));
        values.Save(@"Setting\Sound", 5);
        values.Save(@"Setting\Sound", 0.5f);
        Assert.Contains("has been Add", TakeProblem());
        Assert.Equal("0.5", values.Read("Setting/Sound"));
        Assert.Equal("""{"keys":"Setting\\Sound","values":"0.5"}""", File.ReadAllText(Path.Combine(data, "DUD/Setting/Sound")));
        values.Save("Bytes", "ü"u8.ToArray());
        Assert.Equal("ü", values.Read("Bytes"));
        Assert.Equal("", values.Read("Never/Saved"));
        Assert.False(Directory.Exists(Path.Combine(data, "DUD/Never")));
        File.WriteAllText(Path.Combine(data, "DUD/Broken"), "{");
        Assert.Equal("", values.Read("Broken"));
    }

    [Fact]
    public void ClearingLeavesWhatIsNotTheGames()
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
            Directory.CreateDirectory(Path.GetDirectoryName(Path.Combine(data, file))!);
            File.WriteAllText(Path.Combine(data, file), "{}");
        }
        using var outside = new TempFolder();
        string other = outside.File("other", ""u8);
        Link("link", outside.Path);
        StorageUtil.ClearAllFiles();
        Assert.Equal(["c.DB", "d.txt", "settings.json", "Account/profile.json", "Ambrix/library.zip"], There());
        StorageUtil.ClearDBByPath(data + "/nothing");
        StorageUtil.ClearDBByPath("d.txt");
        Assert.Throws<UnauthorizedAccessException>(() => StorageUtil.ClearDBByPath(""));
        Assert.Equal(["c.DB", "settings.json", "Account/profile.json", "Ambrix/library.zip"], There());
        StorageUtil.ClearDBByPath(data);
        Assert.Equal(["settings.json", "Account/profile.json", "Ambrix/library.zip"], There());
        Assert.False(Path.Exists(Path.Combine(data, "link")));
        Assert.True(File.Exists(other));
        File.Delete(Path.Combine(data, "settings.json"));

        IEnumerable<string> There() => files.Where(file => File.Exists(Path.Combine(data, file)));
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
    public void NoPathLeadsOut(string path)
    {
        Link("link", Path.GetTempPath());
        Link("circle", Path.Combine(data, "circle"));
        Assert.Throws<UnauthorizedAccessException>(() => ClientFolders.Writable(path));
        Assert.Throws<UnauthorizedAccessException>(() => ClientFolders.Readable(path));
        File.Delete(Path.Combine(data, "link"));
        File.Delete(Path.Combine(data, "circle"));
    }

    [Fact]
    public void TheContentCanOnlyBeRead()
    {
        string file = Path.Combine(Application.streamingAssetsPath, "settings.json");
        Assert.Equal(file, ClientFolders.Readable(file));
        Assert.Throws<UnauthorizedAccessException>(() => ClientFolders.Writable(file));
        Assert.Equal(data, ClientFolders.Readable(data));
        Assert.Throws<UnauthorizedAccessException>(() => ClientFolders.Writable(data));
    }

    static void Link(string name, string target)
    {
        string path = Path.Combine(data, name);
        File.Delete(path);
        File.CreateSymbolicLink(path, target);
    }
}

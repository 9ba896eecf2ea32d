/*
 * Checks that content files are read and listed by relative path, and that a missing folder lists
 * as empty while a missing file throws.
 */
using System.Text;
using Engine;

namespace EngineTests.Files;

public class ContentFolderTests
{
    [Fact]
    public void ContentFilesAreReadAndListed()
    {
        Assert.Contains("Boot", Encoding.UTF8.GetString(ContentFolder.ReadBytes("scenes/Start.json")));
        Assert.Contains("scenes/Start.json", ContentFolder.List("scenes"));
        Assert.Empty(ContentFolder.List("none"));
        Assert.Throws<FileNotFoundException>(() => ContentFolder.ReadBytes("none.json"));
    }

    /// <summary>
    /// The second path begins in a valid folder and leaves the content only through its second
    /// "..", so checking the start of the name would not reject it.
    /// </summary>
    [Theory]
    [InlineData("../Engine.dll")]
    [InlineData("scenes/../../Engine.dll")]
    [InlineData("/etc/passwd")]
    public void PathsOutsideContentAreRejected(string name) =>
        Assert.Throws<ArgumentException>(() => ContentFolder.ReadBytes(name));
}

/*
 * Checks how Resources finds, shares and converts files of the content folder. The constructor
 * writes a text, a settings asset and a template into a folder of their own below the content
 * root, and Dispose deletes it, so each test starts with fresh files. StoneFormat, named in the
 * assembly's Feature attribute, adds a format for one more test.
 */
using System.Text;
using Engine;
using EngineTests;
using EngineTests.Storage;

[assembly: Feature(typeof(StoneFormat))]

namespace EngineTests;

public sealed class ResourcesTests : EngineTest
{
    readonly string directory = Path.Combine(ContentFolder.Root, "resources-test");

    public ResourcesTests()
    {
        Directory.CreateDirectory(directory);
        WriteFile("Start.py", "print('ä')");
        WriteFile("moon.json", """{"EngineTests.Storage.Rules":{"gravity":1.6}}""");
        WriteFile(
            "lamp.json",
            """
            {"components":[{"EngineTests.Storage.Everything":{"rules":"resources-test/moon.json","target":"resources-test/lamp"}}]}
            """
        );
    }

    public override void Dispose()
    {
        Directory.Delete(directory, recursive: true);
        base.Dispose();
    }

    /// <summary>
    /// Encoding.UTF8 makes WriteAllText put a byte order mark first, so the loader has to cope with
    /// one in text and JSON.
    /// </summary>
    void WriteFile(string name, string text) => File.WriteAllText(Path.Combine(directory, name), text, Encoding.UTF8);

    [Fact]
    public void AssetsAreFoundByPathAndShared()
    {
        Assert.Equal("print('ä')", Resources.LoadText("resources-test/Start"));
        // The extension may be left out, but the rest of the name must match in full.
        Assert.Null(Resources.LoadText("resources-test/Sta"));

        Rules moon = Resources.Load<Rules>("resources-test/moon.json")!;
        Assert.Equal(("moon", 1.6f), (moon.name, moon.gravity));
        // The path without extension and the base type lead to the same shared object, while a
        // type that doesn't fit gives null.
        Assert.Same(moon, Resources.Load<SettingsAsset>("resources-test/moon"));
        Assert.Null(Resources.Load<SceneObject>("resources-test/moon"));
        // A reference to an asset of the content is stored as its path, not as a copy of its
        // values.
        Assert.Contains("\"resources-test/moon.json\"", Encoding.UTF8.GetString(StoredFile.Write(new Rules { parent = moon })));

        // A template belongs to no scene. If a component type is requested, the component of the template is returned.
        Everything lamp = Resources.Load<Everything>("resources-test/lamp")!;
        Assert.Equal(("lamp", null, false), (lamp.name, lamp.sceneObject.scene, lamp.sceneObject.activeInHierarchy));
        Assert.Same(moon, lamp.rules);
        // The file names itself as target, so the reference must lead to the template being loaded
        // and not start a second load.
        Assert.Same(lamp.sceneObject, lamp.target);
        Assert.True(Engine.Object.Instantiate(lamp).isActiveAndEnabled);

        Engine.Object.DestroyImmediate(moon);
        // A destroyed asset must not be handed out again, so the next request reads the file anew.
        Assert.NotSame(moon, Resources.Load<Rules>("resources-test/moon.json"));
    }

    [Fact]
    public void AssetFormatOfProjectIsRegistered()
    {
        // Without an encoding argument no byte order mark is written, so the content is just the
        // number that float.Parse expects.
        File.WriteAllText(Path.Combine(directory, "pebble.stone"), "2.5");
        Assert.Equal(2.5f, Resources.Load<Rules>("resources-test/pebble")!.gravity);
    }
}

sealed class StoneFormat : IAssetFormat
{
    public string[] Extensions => [".stone"];

    /// <summary>
    /// Parses the UTF-8 bytes directly. The invariant culture makes "2.5" mean the same on a
    /// machine that writes decimals with a comma.
    /// </summary>
    public Engine.Object? Load(string path, ReadOnlyMemory<byte> content, Type type) =>
        new Rules { gravity = float.Parse(content.Span, System.Globalization.CultureInfo.InvariantCulture) };
}

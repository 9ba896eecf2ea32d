/*
 * Checks how the user's settings file is combined with the client's settings and how faulty files
 * and values are reported. Each test writes the file and calls Settings.Load; the loaded settings
 * are static, so Dispose has to restore them.
 */
using Engine;
using Engine.Platform;

namespace EngineTests.Files;

public sealed class SettingsTests : EngineTest
{
    readonly string userSettingsFile = Path.Combine(Application.persistentDataPath, "settings.json");

    /// <summary>
    /// The file must be gone before the settings are loaded again, or its values would reach later
    /// tests. The base class comes last, so it also notices problems logged by this load.
    /// </summary>
    public override void Dispose()
    {
        File.Delete(userSettingsFile);
        Settings.Load();
        base.Dispose();
    }

    [Fact]
    public void UserSettingsOverrideClientSettings()
    {
        File.WriteAllText(
            userSettingsFile,
            """
            {
              // a comment
              "window.width": 800,
              "list": [1, 2],
              "text": "a b",
            }
            """
        );
        Settings.Load();
        Assert.Equal($"{userSettingsFile} contains unknown settings: list, text", TakeProblem());
        // The width comes from the user's file, the height from the settings below it, and only
        // the unknown name falls back to the default passed in.
        Assert.Equal((800, 720, 5), (Settings.Get("window.width", 1), Settings.Get("window.height", 1), Settings.Get("none", 5)));
        Assert.Equal([1, 2], Settings.Get<int[]>("list", []));
        Assert.Equal("a b", Settings.Get("text", ""));
        // A value of the wrong type throws instead of returning the default.
        Assert.Equal(
            "The setting \"text\" cannot be \"a b\".",
            Assert.Throws<StartException>(() => Settings.Get("text", false)).Message
        );
    }

    /// <summary>
    /// The reported line counts from 1. "null" is valid JSON but, like an array, not an object.
    /// </summary>
    [Theory]
    [InlineData("{\n  \"a\" 5\n}", "line 2: '5' is invalid after a property name. Expected a ':'.")]
    [InlineData("[]", "The file contains no JSON object.")]
    [InlineData("null", "The file contains no JSON object.")]
    public void InvalidSettingsFileIsReported(string text, string error)
    {
        File.WriteAllText(userSettingsFile, text);
        Assert.Equal(
            $"The settings in {userSettingsFile} cannot be read: {error}",
            Assert.Throws<StartException>(Settings.Load).Message
        );
    }
}

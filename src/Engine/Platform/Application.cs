using Engine.Platform;

namespace Engine;

/// <summary>The program itself: its names, its folders, how fast it runs and how it ends.</summary>
[ScriptApi]
public static class Application
{
    public const string productName = "Vosk";
    public const string identifier = "vosk-client";

    public static string version { get; } = typeof(Application).Assembly.GetName().Version!.ToString(3);

    public static bool isPlaying => true;

    /// <summary>The folder of the program.</summary>
    public static string dataPath { get; } = Path.TrimEndingDirectorySeparator(AppContext.BaseDirectory);

    /// <summary>The files that the client brings with it, to be read only; see <see cref="ContentFolder"/>.</summary>
    public static string streamingAssetsPath => ContentFolder.Root;

    /// <summary>The folder for what the program keeps between runs. It is there, and the program may write to it.</summary>
    public static string persistentDataPath => field ??= MakeDataFolder();

    /// <summary>Off, frames also stop while another window has the focus, not only while this one is minimised.</summary>
    public static bool runInBackground { get; set; } = true;

    /// <summary>The most frames in a second; -1 sets no limit. Vertical sync limits them as well.</summary>
    public static int targetFrameRate { get; set; } = -1;

    /// <summary>The code that the program will end with, once someone asked it to.</summary>
    public static int? exitCode { get; private set; }

    /// <summary>Ends the program after this frame.</summary>
    public static void Quit(int code = 0) => exitCode = code;

    static string MakeDataFolder()
    {
        string home = Environment.GetFolderPath(
            Environment.SpecialFolder.LocalApplicationData,
            Environment.SpecialFolderOption.DoNotVerify
        );
        string folder = Path.Combine(home, identifier);
        try
        {
            return PrivateFiles.MakeFolder(folder).FullName;
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            throw new StartException($"The folder {folder} to keep data in cannot be made: {e.Message}");
        }
    }
}

using Engine.Platform;

namespace Engine;

/// <summary>Information about the program and control over its frame rate and end.</summary>
[ScriptApi]
public static class Application
{
    public const string productName = "Vosk";
    public const string identifier = "vosk-client";

    public static string version { get; } = typeof(Application).Assembly.GetName().Version!.ToString(3);

    public static bool isPlaying => true;

    /// <summary>Gets the folder that contains the program.</summary>
    public static string dataPath { get; } = Path.TrimEndingDirectorySeparator(AppContext.BaseDirectory);

    /// <summary>Gets the folder with the read-only files of the client. See <see cref="ContentFolder"/>.</summary>
    public static string streamingAssetsPath => ContentFolder.Root;

    /// <summary>Gets the folder for data that is kept between runs. The folder is created on first use.</summary>
    public static string persistentDataPath => field ??= CreateDataDirectory();

    /// <summary>
    /// Gets or sets whether the game also runs while another window has the focus. If the value is false, the game stops during
    /// that time. It always stops while its window is minimized.
    /// </summary>
    public static bool runInBackground { get; set; } = true;

    /// <summary>
    /// Gets or sets the maximum number of frames per second. 0 and negative values mean no limit. Vertical synchronization also
    /// limits the frame rate.
    /// </summary>
    public static int targetFrameRate { get; set; } = -1;

    /// <summary>Gets the exit code after <see cref="Quit"/> was called, or null.</summary>
    public static int? exitCode { get; private set; }

    /// <summary>Ends the program after this frame.</summary>
    public static void Quit(int code = 0) => exitCode = code;

    static string CreateDataDirectory()
    {
        string home = Environment.GetFolderPath(
            Environment.SpecialFolder.LocalApplicationData,
            Environment.SpecialFolderOption.DoNotVerify
        );
        string directory = Path.Combine(home, identifier);
        try
        {
            return PrivateFiles.CreateDirectory(directory).FullName;
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            throw new StartException($"The data folder {directory} cannot be created: {e.Message}");
        }
    }
}

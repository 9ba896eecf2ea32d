using Ambrix;
using Engine;

namespace Client;

/// <summary>A variant that a shader was to draw with and does not have.</summary>
readonly record struct LostShaderVariant(string ShaderName, string PassName, int PassType, string Keywords, int ShaderType);

// For builds that need them; nothing in the client calls them.
sealed partial class StartGame
{
    static readonly Resolution[] windowSizes =
    [
        new(1024, 767),
        new(1280, 720),
        new(1280, 768),
        new(1280, 800),
        new(1360, 768),
        new(1366, 768),
        new(1440, 900),
        new(1600, 900),
        new(1680, 1050),
        new(1920, 1080),
        new(1920, 1200),
        new(2560, 1440),
    ];

    /// <summary>Gives the window a size that the display has room for, unless the player has settings of his own.</summary>
    public static void SetResolution()
    {
        if (File.Exists(Application.persistentDataPath + "/XStorageData/GameConfig"))
            return;
        var (width, height) = ChooseResolution(Screen.resolutions);
        Screen.SetResolution(width, height, fullScreen: false);
    }

    /// <summary>The largest of the usual sizes that leaves room in the display's largest.</summary>
    internal static Resolution ChooseResolution(Resolution[] supported)
    {
        if (supported.Length == 0)
            return windowSizes[0];
        Resolution display = supported[^1];
        foreach (Resolution size in windowSizes.Reverse())
            if (size.width < display.width && size.height < display.height)
                return size;
        return display;
    }

    public static void ReportLostShaderVariant(LostShaderVariant variant)
    {
        const int Fragment = 2;
        if (variant.Keywords == "<no keywords>" || variant.ShaderType != Fragment)
            return;
        var (shader, pass, passType, keywords, _) = variant;
        XLog.Info($"LostShaderVariant:{shader}|Pass:{pass}|PassType:{passType}|Keywords:{keywords}");
    }
}

using Ambrix;
using Engine;

namespace Client;

/// <summary>A shader variant that was needed for rendering but is missing.</summary>
readonly record struct LostShaderVariant(string ShaderName, string PassName, int PassType, string Keywords, int ShaderType);

// Methods for special builds. The client itself does not call them.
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

    /// <summary>Sets a window size that fits on the display, unless the player has saved settings.</summary>
    public static void SetResolution()
    {
        if (File.Exists(Application.persistentDataPath + "/XStorageData/GameConfig"))
            return;
        var (width, height) = ChooseResolution(Screen.resolutions);
        Screen.SetResolution(width, height, fullScreen: false);
    }

    /// <summary>
    /// Returns the largest common window size that is smaller than the display, or the size of the display if there is none.
    /// The last supported resolution counts as the size of the display. If no resolutions are given, the smallest common size
    /// is returned.
    /// </summary>
    internal static Resolution ChooseResolution(Resolution[] supportedResolutions)
    {
        if (supportedResolutions.Length == 0)
            return windowSizes[0];
        Resolution display = supportedResolutions[^1];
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

using Ambrix;
using Engine;

namespace AK.Wwise;

/// <summary>Defines the names of the audio assets and provides the log methods of the audio system.</summary>
[ScriptApi]
public static class WwiseHelper
{
    /// <summary>Errors that contain this text are not logged.</summary>
    const string IgnoredErrorText = "Voice Starvation";

    public static string BGMEnterEventName => "BGM_GameEnter";
    public static string BGMNoneEventName => "BGM_None";
    public static string UIDefaultOnClickSoundEventName => "UI_General_Button_Click_0";
    public static string WwiseScriptableObjectRelativePath => "Assets/Content/Wwise/ScriptableObjects";
    public static string WwiseGlobalPrefabAssetPath => WwiseScriptableObjectRelativePath + "/WwiseGlobal.prefab";
    public static string AkInitializationSettingsAssetPath =>
        WwiseScriptableObjectRelativePath + "/AkWwiseInitializationSettings.asset";
    public static string WwiseBanksManifestAssetPath => WwiseBanksManifestAsset.WwiseBanksManifestAssetPath;
    public static string LoadStreamedFileMessage => "Wwise: Load Streamed File: ";
    public static string StreamedFileExtension => "wem";

    /// <summary>Gets or sets a value for scripts. The client does not use it.</summary>
    public static bool IsGameRunning { get; set; }

    /// <summary>Returns the object at whose position sounds are heard, or null.</summary>
    public static SceneObject? GetDefaultAudioListener(bool enableLog = false)
    {
        if (AkAudioListener.DefaultListeners is [var listener, ..] && listener.Exists())
            return listener;
        if (enableLog)
            PrintLogError("WwiseHelper: 无法找到默认听者!");
        return null;
    }

    [NoVAzaviz]
    public static string FixSlash(string path) => path.Replace('\\', '/');

    /// <summary>
    /// Logs a message. If the message reports a streamed file, the name of the sound is added, because the file name is only an
    /// ID.
    /// </summary>
    [NoVAzaviz]
    public static void PrintLog(string message)
    {
        if (
            message.StartsWith(LoadStreamedFileMessage, StringComparison.Ordinal)
            && message.IndexOf('.', LoadStreamedFileMessage.Length) is > 0 and var end
            && WwiseAudioManager.Instance.WwiseProvider is { } provider
            && provider.StreamedFileInfos.TryGetValue(message[LoadStreamedFileMessage.Length..end], out string? soundName)
        )
            message += "; Audio: " + soundName;
        XLog.Info(message);
    }

    public static void PrintLogWarning(string message) => XLog.Warn(message);

    [NoVAzaviz]
    public static void PrintLogError(string message)
    {
        if (!message.Contains(IgnoredErrorText, StringComparison.Ordinal))
            XLog.Error(message);
    }
}

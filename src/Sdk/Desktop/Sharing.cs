using System.Text.Json.Nodes;
using Ambrix.AssetBundles;
using Engine;
using QMSDK;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.Sharing))]

namespace Sdk.Desktop;

/// <summary>
/// What is shared with the system, or with whatever the player likes, is copied so that he can paste it anywhere; pictures can be saved
/// among his own. The programs that phones share with are not here.
/// </summary>
sealed class Sharing : PlatformService
{
    [Answers("registerShare", "requestNeedUsePanel")]
    void Ignore() { }

    [Answers("requestShareBehindEnable")]
    JsonNode SharesVideos() => false;

    [Answers("requestShareContentBehindWithStatus", Event = "requestShareContentBehindResult")]
    JsonObject ShareVideo() => throw NotHere();

    [Answers("requestShareContent", Event = "requestShareContentResult")]
    async Task<JsonObject> Share(JsonObject param)
    {
        JsonNode data = param["data"]!;
        switch ((QMUGShareSource)DataUtils.GetInt(data, "shareSource"))
        {
            case QMUGShareSource.QMUGShareSourceNone:
            case QMUGShareSource.QMUGShareSourceSystem:
                Copy(data);
                return new() { ["channel"] = "SYSTEM" };
            case QMUGShareSource.QMUGShareSourceImageShare:
                await Task.Run(() => Save(DataUtils.GetString(data, "imagePath")));
                return new() { ["channel"] = "IMAGE_SHARE" };
            default:
                throw NotHere();
        }
    }

    static Refusal NotHere() => new(ErrorCode.ShareAppNotInstalled, "That program is not here.");

    static void Copy(JsonNode data)
    {
        string[] keys = ["title", "desc", "webPageUrl", "imageUrl", "imagePath", "videoUrl", "videoPath"];
        string text = string.Join('\n', keys.Select(key => DataUtils.GetString(data, key)).Where(part => part != ""));
        if (text == "")
            throw new Refusal(ErrorCode.ShareInvalidContent, "There is nothing to share.");
        try
        {
            Clipboard.text = text;
        }
        catch (InvalidOperationException fault)
        {
            throw new Refusal(ErrorCode.ShareFail, fault.Message);
        }
    }

    static void Save(string path)
    {
        if (!File.Exists(path))
            throw new Refusal(ErrorCode.ShareLocalImagePathError, $"There is no picture {path}.");
        try
        {
            Pictures.Describe(path);
        }
        catch (Refusal refusal)
        {
            throw new Refusal(ErrorCode.ShareInvalidContent, refusal.Message);
        }
        string folder = Environment.GetFolderPath(Environment.SpecialFolder.MyPictures, Environment.SpecialFolderOption.Create);
        string name = Path.GetFileNameWithoutExtension(path),
            extension = Path.GetExtension(path);
        string target = Path.Combine(folder, name + extension);
        for (int copy = 2; File.Exists(target); copy++)
            target = Path.Combine(folder, $"{name} {copy}{extension}");
        WholeFile.Copy(path, target);
    }
}

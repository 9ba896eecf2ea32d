using System.Text.Json.Nodes;
using Ambrix.AssetBundles;
using Engine;
using QMSDK;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.Sharing))]

namespace Sdk.Desktop;

/// <summary>
/// Copies shared content to the clipboard, so that the player can paste it anywhere, and saves images in the player's pictures
/// directory. Other sharing targets are not available on a desktop.
/// </summary>
sealed class Sharing : PlatformService
{
    /// <summary>The timeout in seconds for the download of an image.</summary>
    const int LongestFetch = 30;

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
                if (DataUtils.GetString(data, "imageUrl") is { Length: > 0 } address)
                    await SaveFrom(address);
                else
                    await Task.Run(() => Save(DataUtils.GetString(data, "imagePath")));
                return new() { ["channel"] = "IMAGE_SHARE" };
            default:
                throw NotHere();
        }
    }

    static Refusal NotHere() => new(ErrorCode.ShareAppNotInstalled, "The requested application is not available.");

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

    static async Task SaveFrom(string address)
    {
        if (!Uri.TryCreate(address, UriKind.Absolute, out Uri? uri) || uri.Scheme != "http" && uri.Scheme != "https")
            throw new Refusal(ErrorCode.ShareInvalidContent, $"{address} is not a web address.");
        using var request = new WebRequest(uri.AbsoluteUri) { timeout = LongestFetch };
        request.Send();
        await Task.Run(() =>
        {
            request.Wait();
            if (request.result != WebRequestResult.Success)
                throw new Refusal(ErrorCode.ShareInvalidContent, $"Cannot download the image: {request.error}");
            string folder = Directory.CreateTempSubdirectory().FullName;
            try
            {
                string path = Path.Combine(folder, "picture");
                File.WriteAllBytes(path, request.data);
                Save(path, $"picture.{DataUtils.GetString(Describe(path), "format")}");
            }
            finally
            {
                Directory.Delete(folder, recursive: true);
            }
        });
    }

    static void Save(string path)
    {
        if (!File.Exists(path))
            throw new Refusal(ErrorCode.ShareLocalImagePathError, $"The image {path} does not exist.");
        Describe(path);
        Save(path, Path.GetFileName(path));
    }

    static JsonObject Describe(string path)
    {
        try
        {
            return Pictures.Describe(path);
        }
        catch (Refusal refusal)
        {
            throw new Refusal(ErrorCode.ShareInvalidContent, refusal.Message);
        }
    }

    static void Save(string path, string fileName)
    {
        string folder = Environment.GetFolderPath(Environment.SpecialFolder.MyPictures, Environment.SpecialFolderOption.Create);
        string name = Path.GetFileNameWithoutExtension(fileName),
            extension = Path.GetExtension(fileName);
        string target = Path.Combine(folder, name + extension);
        for (int copy = 2; File.Exists(target); copy++)
            target = Path.Combine(folder, $"{name} {copy}{extension}");
        WholeFile.Copy(path, target);
    }
}

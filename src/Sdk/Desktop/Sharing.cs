/*
 * Answers share requests by putting text on the clipboard or storing a picture in the pictures
 * directory. Share picks the path from shareSource: CopyToClipboard for the first two sources,
 * DownloadAndSave or SaveImage for an image, and an error for the rest. Both image paths check the
 * file with DescribeImage and end in the SaveImage overload that takes a file name.
 */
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
    const int DownloadTimeout = 30;

    [Answers("registerShare", "requestNeedUsePanel")]
    void Ignore() { }

    [Answers("requestShareBehindEnable")]
    JsonNode CanShareVideos() => false;

    [Answers("requestShareContentBehindWithStatus", Event = "requestShareContentBehindResult")]
    JsonObject ShareVideo() => throw CreateUnavailableError();

    [Answers("requestShareContent", Event = "requestShareContentResult")]
    async Task<JsonObject> Share(JsonObject param)
    {
        JsonNode data = param["data"]!;
        switch ((QMUGShareSource)DataUtils.GetInt(data, "shareSource"))
        {
            case QMUGShareSource.QMUGShareSourceNone:
            case QMUGShareSource.QMUGShareSourceSystem:
                CopyToClipboard(data);
                return new() { ["channel"] = "SYSTEM" };
            case QMUGShareSource.QMUGShareSourceImageShare:
                // An address takes precedence: imagePath is read only if imageUrl is empty.
                if (DataUtils.GetString(data, "imageUrl") is { Length: > 0 } address)
                    await DownloadAndSave(address);
                else
                    await Task.Run(() => SaveImage(DataUtils.GetString(data, "imagePath")));
                return new() { ["channel"] = "IMAGE_SHARE" };
            default:
                throw CreateUnavailableError();
        }
    }

    static RequestException CreateUnavailableError() =>
        new(ErrorCode.ShareAppNotInstalled, "The requested application is not available.");

    static void CopyToClipboard(JsonNode data)
    {
        string[] keys = ["title", "desc", "webPageUrl", "imageUrl", "imagePath", "videoUrl", "videoPath"];
        // Empty parts are dropped, so a title "A", an empty desc and a link "B" give two lines
        // without a blank one between them.
        string text = string.Join('\n', keys.Select(key => DataUtils.GetString(data, key)).Where(part => part != ""));
        if (text == "")
            throw new RequestException(ErrorCode.ShareInvalidContent, "There is nothing to share.");
        try
        {
            Clipboard.text = text;
        }
        catch (InvalidOperationException exception)
        {
            throw new RequestException(ErrorCode.ShareFail, exception.Message);
        }
    }

    static async Task DownloadAndSave(string address)
    {
        if (!Uri.TryCreate(address, UriKind.Absolute, out Uri? uri) || uri.Scheme != "http" && uri.Scheme != "https")
            throw new RequestException(ErrorCode.ShareInvalidContent, $"{address} is not a web address.");
        using var request = new WebRequest(uri.AbsoluteUri) { timeout = DownloadTimeout };
        request.Send();
        // Wait blocks its thread until the download ends, so it runs on the thread pool together
        // with the file work.
        await Task.Run(() =>
        {
            request.Wait();
            if (request.result != WebRequestResult.Success)
                throw new RequestException(ErrorCode.ShareInvalidContent, $"Cannot download the image: {request.error}");
            string directory = Directory.CreateTempSubdirectory().FullName;
            try
            {
                // The image type is known only after the download, so the file has no extension at
                // first. The format that DescribeImage finds then supplies it: "png" gives the
                // name picture.png.
                string path = Path.Combine(directory, "picture");
                File.WriteAllBytes(path, request.data);
                SaveImage(path, $"picture.{DataUtils.GetString(DescribeImage(path), "format")}");
            }
            finally
            {
                // Runs after SaveImage has copied the file, and also if the data is not an image.
                Directory.Delete(directory, recursive: true);
            }
        });
    }

    static void SaveImage(string path)
    {
        if (!File.Exists(path))
            throw new RequestException(ErrorCode.ShareLocalImagePathError, $"The image {path} does not exist.");
        // Called only for its exception, which keeps a file that is not an image out of the
        // pictures directory.
        DescribeImage(path);
        SaveImage(path, Path.GetFileName(path));
    }

    /// <summary>
    /// ImageFiles fails with media upload codes. This replaces the code with one for sharing and
    /// keeps the message.
    /// </summary>
    static JsonObject DescribeImage(string path)
    {
        try
        {
            return ImageFiles.Describe(path);
        }
        catch (RequestException exception)
        {
            throw new RequestException(ErrorCode.ShareInvalidContent, exception.Message);
        }
    }

    static void SaveImage(string path, string fileName)
    {
        string directory = Environment.GetFolderPath(
            Environment.SpecialFolder.MyPictures,
            Environment.SpecialFolderOption.Create
        );
        string name = Path.GetFileNameWithoutExtension(fileName),
            extension = Path.GetExtension(fileName);
        string target = Path.Combine(directory, name + extension);
        // If photo.png exists, "photo 2.png" is tried, then "photo 3.png", so that an earlier
        // picture is not replaced.
        for (int number = 2; File.Exists(target); number++)
            target = Path.Combine(directory, $"{name} {number}{extension}");
        AtomicFile.Copy(path, target);
    }
}

using System.Text.Json.Nodes;
using Engine;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.UploadedImages))]

namespace Sdk.Desktop;

/// <summary>Returns the addresses of uploaded images by ID, also in reduced size.</summary>
sealed class UploadedImages : PlatformService
{
    [Answers("fetchGameImage")]
    JsonObject GetImage(JsonObject param) => FindImage(param, Uploads.FindAddress);

    [Answers("fetchGameImages")]
    JsonObject GetImages(JsonObject param) => FindImages(param, Uploads.FindAddress);

    [Answers("fetchGameRescaleImage")]
    Task<JsonObject> GetScaledImage(JsonObject param) =>
        Task.Run(() => FindImage(param["data"]!, CreateScaledImageFinder(param["data"]!)));

    [Answers("fetchGameRescaleImages")]
    Task<JsonObject> GetScaledImages(JsonObject param) =>
        Task.Run(() => FindImages(param["data"]!, CreateScaledImageFinder(param["data"]!)));

    [Answers("fastRequestReview")]
    JsonObject Review(JsonObject param) => new() { ["taskId"] = DataUtils.GetString(param, "task_id"), ["reviewResult"] = true };

    static JsonObject FindImage(JsonNode options, Func<string, string?> find)
    {
        string id = DataUtils.GetString(options, "image_uuid");
        string address =
            find(id) ?? throw new RequestException(ErrorCode.MediaUploadImageNotFound, $"The image {id} does not exist.");
        return new() { ["taskId"] = DataUtils.GetString(options, "task_id"), ["url"] = address };
    }

    /// <summary>Returns the addresses of the images that exist.</summary>
    static JsonObject FindImages(JsonNode options, Func<string, string?> find)
    {
        var addresses = new JsonObject();
        foreach (string id in options["image_uuids"]!.AsArray().Select(Json.ToText))
            if (find(id) is { } address)
                addresses[id] = address;
        return new() { ["taskId"] = DataUtils.GetString(options, "task_id"), ["mapping"] = addresses };
    }

    /// <summary>
    /// Returns a function that finds images in reduced size. An upload server scales the images itself; without one, a scaled
    /// copy is saved.
    /// </summary>
    static Func<string, string?> CreateScaledImageFinder(JsonNode options)
    {
        var (width, height) = (DataUtils.GetInt(options, "image_width"), DataUtils.GetInt(options, "image_height"));
        if (width <= 0 || height <= 0)
            throw new RequestException(ErrorCode.MediaUploadInvalidParams, $"The image size {width} x {height} is not valid.");
        return id =>
        {
            if (Uploads.FindAddress(id) is not { } address)
                return null;
            var uri = new Uri(address);
            if (!uri.IsFile)
                return Uploads.AddParameters(address, ("width", $"{width}"), ("height", $"{height}"));
            string scaledName = $"{Path.GetFileNameWithoutExtension(id)}.{width}x{height}.png";
            if (Uploads.FindAddress(scaledName) is null)
                ImageFiles.Shrink(uri.LocalPath, width, height, Path.Combine(Path.GetDirectoryName(uri.LocalPath)!, scaledName));
            return Uploads.FindAddress(scaledName);
        };
    }
}

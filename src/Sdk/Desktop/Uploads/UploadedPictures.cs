using System.Text.Json.Nodes;
using Engine;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.UploadedPictures))]

namespace Sdk.Desktop;

/// <summary>Returns the addresses of uploaded images by ID, also in reduced size.</summary>
sealed class UploadedPictures : PlatformService
{
    [Answers("fetchGameImage")]
    JsonObject Fetch(JsonObject param) => One(param, Uploads.Find);

    [Answers("fetchGameImages")]
    JsonObject FetchSome(JsonObject param) => Some(param, Uploads.Find);

    [Answers("fetchGameRescaleImage")]
    Task<JsonObject> FetchSmaller(JsonObject param) => Task.Run(() => One(param["data"]!, Smaller(param["data"]!)));

    [Answers("fetchGameRescaleImages")]
    Task<JsonObject> FetchSomeSmaller(JsonObject param) => Task.Run(() => Some(param["data"]!, Smaller(param["data"]!)));

    [Answers("fastRequestReview")]
    JsonObject Review(JsonObject param) => new() { ["taskId"] = DataUtils.GetString(param, "task_id"), ["reviewResult"] = true };

    static JsonObject One(JsonNode wish, Func<string, string?> find)
    {
        string id = DataUtils.GetString(wish, "image_uuid");
        string address = find(id) ?? throw new Refusal(ErrorCode.MediaUploadImageNotFound, $"The image {id} does not exist.");
        return new() { ["taskId"] = DataUtils.GetString(wish, "task_id"), ["url"] = address };
    }

    /// <summary>Returns the addresses of the images that exist.</summary>
    static JsonObject Some(JsonNode wish, Func<string, string?> find)
    {
        var addresses = new JsonObject();
        foreach (string id in wish["image_uuids"]!.AsArray().Select(Json.Text))
            if (find(id) is { } address)
                addresses[id] = address;
        return new() { ["taskId"] = DataUtils.GetString(wish, "task_id"), ["mapping"] = addresses };
    }

    /// <summary>
    /// Returns a function that finds images in reduced size. An upload server scales the images itself; without one, a scaled
    /// copy is saved.
    /// </summary>
    static Func<string, string?> Smaller(JsonNode wish)
    {
        var (width, height) = (DataUtils.GetInt(wish, "image_width"), DataUtils.GetInt(wish, "image_height"));
        if (width <= 0 || height <= 0)
            throw new Refusal(ErrorCode.MediaUploadInvalidParams, $"The image size {width} x {height} is not valid.");
        return id =>
        {
            if (Uploads.Find(id) is not { } address)
                return null;
            var uri = new Uri(address);
            if (!uri.IsFile)
                return Uploads.With(address, ("width", $"{width}"), ("height", $"{height}"));
            string smaller = $"{Path.GetFileNameWithoutExtension(id)}.{width}x{height}.png";
            if (Uploads.Find(smaller) is null)
                Pictures.Shrink(uri.LocalPath, width, height, Path.Combine(Path.GetDirectoryName(uri.LocalPath)!, smaller));
            return Uploads.Find(smaller);
        };
    }
}

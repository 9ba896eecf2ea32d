using System.Text.Json.Nodes;

namespace QMSDK;

public sealed class AccessLocalImageResult : CallbackResult
{
    public string? imageUri;
    public string? imagePath;
    public int imageWidth;
    public int imageHeight;
    public string? mime;
    public string? format;
    public long fileSize;
}

public sealed class UploadGameImageCompletion : CallbackResult
{
    public bool reviewResult;
    public string? imagePath;
    public string? imageUrl;
    public string? storeUri;
    public AccessLocalImageResult? imageInfo;
    public string? taskId;
}

public sealed class UploadGameImageProgress : CallbackResult
{
    /// <summary>The uploaded fraction of the image, from 0 to 1.</summary>
    public double progress;
    public string? taskId;
}

public sealed class FetchGameImageResult : CallbackResult
{
    public string? url;
    public string? taskId;
}

public sealed class FetchGameImagesResult : CallbackResult
{
    /// <summary>The URLs of the images by image ID.</summary>
    public JsonObject? mapping;
    public string? taskId;
}

public sealed class FastRequestReviewResult : CallbackResult
{
    public string? taskId;
    public bool reviewResult;
}

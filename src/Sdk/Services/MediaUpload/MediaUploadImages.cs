using QMSDK;

namespace QSDK;

/// <summary>A picture on this machine.</summary>
public sealed record MediaUploadLocalImage(
    string? URI,
    string? Path,
    int Width,
    int Height,
    string? MIME,
    string? Format,
    long Size
)
{
    internal static MediaUploadLocalImage? From(AccessLocalImageResult? image) =>
        image is null
            ? null
            : new(image.imageUri, image.imagePath, image.imageWidth, image.imageHeight, image.mime, image.format, image.fileSize);
}

/// <summary>A picture that was uploaded. By its URI it is found again.</summary>
public sealed record MediaUploadRemoteImage(
    bool PassedReview,
    string? Path,
    string? URL,
    string? URI,
    MediaUploadLocalImage? LocalImage
)
{
    internal static MediaUploadRemoteImage From(UploadGameImageCompletion image) =>
        new(image.reviewResult, image.imagePath, image.imageUrl, image.storeUri, MediaUploadLocalImage.From(image.imageInfo));
}

public sealed record MediaUploadGameRescaleImage(string? TaskID, string? URL);

public sealed record MediaUploadGameRescaleImages(string? TaskID, Dictionary<string, string> List);

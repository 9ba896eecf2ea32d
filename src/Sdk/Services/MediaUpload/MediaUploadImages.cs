/*
 * Copies image data from the SDK's answer objects into records, so that game callbacks do not
 * handle the SDK's own types. An uploaded image nests the record of the local image it was made
 * from.
 */
using QMSDK;

namespace QSDK;

/// <summary>An image on this device.</summary>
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
    /// <summary>
    /// Null passes through, so an upload answer without image information gives a null LocalImage
    /// instead of an exception.
    /// </summary>
    internal static MediaUploadLocalImage? From(AccessLocalImageResult? image) =>
        image is null
            ? null
            : new(image.imageUri, image.imagePath, image.imageWidth, image.imageHeight, image.mime, image.format, image.fileSize);
}

/// <summary>An uploaded image. Its URI can be used to find it again.</summary>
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

/*
 * Turns typed calls into requests to the SDK's media upload object, and its answers into Result
 * values and records. The answer to a request goes through Deliver, which logs a failure and then
 * runs the game's callback through InnerTools.SafeInvoke. The two upload methods get there through
 * Complete and also forward progress reports. Failed answers reach the callback as well, so a
 * callback must check the result before it uses its other argument.
 */
using QMSDK;
using UNBridgeLib;

namespace QSDK;

public delegate void MediaUploadSelectImageDelegate(Result result, MediaUploadLocalImage? image);

/// <param name="progress">The uploaded fraction of the image, from 0 to 1.</param>
public delegate void MediaUploadUploadImageProgressDelegate(double progress);

public delegate void MediaUploadUploadImageCompletionDelegate(Result result, MediaUploadRemoteImage? image);

public delegate void MediaUploadRequestExpeditedReviewDelegate(Result result, bool passedReview);

public delegate void MediaUploadFetchImageDelegate(Result result, string? url);

public delegate void MediaUploadFetchImagesDelegate(Result result, Dictionary<string, string> urls);

public delegate void MediaUploadFetchRescaleImageDelegate(Result result, MediaUploadGameRescaleImage image);

public delegate void MediaUploadFetchRescaleImagesDelegate(Result result, MediaUploadGameRescaleImages images);

public static class MediaUpload
{
    /// <summary>
    /// The cast gives null, not an exception, if the provider returns nothing or an object of
    /// another type.
    /// </summary>
    public static MediaUploadService? Service =>
        ServiceProvider.Instance.GetService(ServiceType.MediaUpload, "") as MediaUploadService;
}

/// <summary>Lets players select and upload images, and finds uploaded images by ID.</summary>
public sealed class MediaUploadService : IService
{
    readonly BaseMediaUploadSDK mediaUploadSDK = QMMediaUploadMgr.instance.SDK;

    /// <summary>
    /// A ratio with a zero side, such as Free or Fixed(0, 9), does not count as fixed, so the SDK
    /// gets false and null instead of a crop size. Fixed(16, 9) gives true and the texts "16" and
    /// "9".
    /// </summary>
    public void SelectImage(
        MediaUploadSource source,
        MediaUploadAspectRatio aspectRatio,
        MediaUploadSelectImageDelegate? callback
    ) =>
        mediaUploadSDK.SdkAccessLocalImage(
            (int)source,
            aspectRatio.IsFixed,
            aspectRatio.ToJson(),
            answer => Deliver(answer, result => callback?.Invoke(result, MediaUploadLocalImage.From(answer)))
        );

    public void RequestExpeditedReview(
        string token,
        MediaUploadSecurityPolicy securityPolicy,
        MediaUploadRequestExpeditedReviewDelegate? callback
    ) =>
        mediaUploadSDK.SdkFastRequestReview(
            token,
            MediaUploadReviewConfig.GetPolicyName(securityPolicy),
            answer => Deliver(answer, result => callback?.Invoke(result, answer.reviewResult))
        );

    /// <summary>
    /// AddTo runs before the SDK is called. A default review config has neither a policy nor a
    /// server, so it throws an ArgumentException to the caller, no upload starts and
    /// completionCallback is not called.
    /// </summary>
    public void UploadImage(
        string filePath,
        string token,
        MediaUploadReviewConfig reviewConfig,
        MediaUploadUploadImageProgressDelegate? progressCallback,
        MediaUploadUploadImageCompletionDelegate? completionCallback
    ) =>
        mediaUploadSDK.SdkUploadGameImage(
            filePath,
            token,
            reviewConfig.AddTo([]),
            answer => Complete(answer, completionCallback),
            report => InnerTools.SafeInvoke(() => progressCallback?.Invoke(report.progress))
        );

    /// <summary>
    /// Crop size and review settings share one JSON object here: AddTo writes into the object from
    /// ToJson, or into an empty one if the ratio is not fixed. Fixed(16, 9) with a required lenient
    /// review gives aspect_x "16", aspect_y "9", need_review true and security_policy "soft".
    /// </summary>
    public void SelectAndUploadImage(
        MediaUploadSource source,
        string token,
        MediaUploadAspectRatio aspectRatio,
        MediaUploadReviewConfig reviewConfig,
        MediaUploadUploadImageProgressDelegate? progressCallback,
        MediaUploadUploadImageCompletionDelegate? completionCallback
    ) =>
        mediaUploadSDK.SdkOneKeyUploadGameImage(
            (int)source,
            aspectRatio.IsFixed,
            token,
            reviewConfig.AddTo(aspectRatio.ToJson() ?? []),
            answer => Complete(answer, completionCallback),
            report => InnerTools.SafeInvoke(() => progressCallback?.Invoke(report.progress))
        );

    public void FetchImage(string uuid, MediaUploadFetchImageDelegate? callback) =>
        mediaUploadSDK.SdkDownloadGameImage(uuid, answer => Deliver(answer, result => callback?.Invoke(result, answer.url)));

    /// <summary>
    /// The spread copies the IDs into a new collection, so the caller may change its list after the
    /// call. A null list throws before a request is made.
    /// </summary>
    public void FetchImages(List<string> uuidList, MediaUploadFetchImagesDelegate? callback) =>
        mediaUploadSDK.SdkDownloadGameImages(
            [.. uuidList],
            answer => Deliver(answer, result => callback?.Invoke(result, GetUrls(answer)))
        );

    public void FetchRescaleImage(string uuid, ushort width, ushort height, MediaUploadFetchRescaleImageDelegate? callback) =>
        mediaUploadSDK.FetchGameRescaleImage(
            uuid,
            width,
            height,
            answer => Deliver(answer, result => callback?.Invoke(result, new(answer.taskId, answer.url)))
        );

    public void FetchRescaleImages(
        List<string> uuidList,
        ushort width,
        ushort height,
        MediaUploadFetchRescaleImagesDelegate? callback
    ) =>
        mediaUploadSDK.FetchGameRescaleImages(
            [.. uuidList],
            width,
            height,
            answer => Deliver(answer, result => callback?.Invoke(result, new(answer.taskId, GetUrls(answer))))
        );

    /// <summary>Returns the URLs by image ID. The answer to a failed request contains none.</summary>
    static Dictionary<string, string> GetUrls(FetchGameImagesResult answer) =>
        (answer.mapping ?? []).ToDictionary(image => image.Key, image => Json.ToText(image.Value));

    /// <summary>
    /// The image is built from the answer even if the upload failed, so an image that is not null
    /// does not prove success.
    /// </summary>
    static void Complete(UploadGameImageCompletion answer, MediaUploadUploadImageCompletionDelegate? callback) =>
        Deliver(answer, result => callback?.Invoke(result, MediaUploadRemoteImage.From(answer)));

    /// <summary>
    /// The callback parameter wraps the game's own callback. If that one is null, the arguments
    /// after "?." are not evaluated, so no record is built and just the logging remains.
    /// </summary>
    static void Deliver(CallbackResult answer, Action<Result> callback)
    {
        if (!answer.IsSuccess())
            GLog.LogError(
                $"[MediaUpload] Error occured: {InnerTools.ConvertErrorCode(answer.code)}\n"
                    + $" Message: {answer.message}\n Code: {answer.code}"
            );
        // The conversion of the result and the building of the record run inside SafeInvoke too,
        // together with the game's callback.
        InnerTools.SafeInvoke(() => callback(answer.ConvertToResult()));
    }
}

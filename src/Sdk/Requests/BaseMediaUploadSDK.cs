/*
 * Sends image requests and routes their results back to the callers. Uploads are answered by two
 * events that the constructor listens to once for all uploads; the task ID in an event selects the
 * callbacks stored in a shared dictionary. An entry is added just before the upload request is
 * sent and removed on completion. Selecting, fetching and reviewing images bypass the dictionary,
 * because their handlers are passed along with the request.
 */
using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

/// <summary>
/// The requests to select, upload and find the player's images. Events contain the task ID of the upload to which they belong.
/// </summary>
public sealed class BaseMediaUploadSDK
{
    const string Init = "registerMediaUpload";
    const string AccessLocalImage = "accessLocalImage";
    const string UploadGameImage = "uploadGameImage";
    const string OneKeyUploadGameImage = "oneKeyUploadGameImage";
    const string FetchGameImage = "fetchGameImage";
    const string FetchGameImages = "fetchGameImages";
    const string FastRequestReview = "fastRequestReview";
    const string FetchRescaleImage = "fetchGameRescaleImage";
    const string FetchRescaleImages = "fetchGameRescaleImages";
    const string UploadGameImageProgressResult = "imageUploadProgress";
    const string UploadGameImageCompletionResult = "imageUploadCompletion";

    /// <summary>
    /// Holds the callbacks of the running uploads by task ID. An upload whose completion event does
    /// not arrive keeps its entry.
    /// </summary>
    readonly Dictionary<
        string,
        (Action<UploadGameImageCompletion>? Completion, Action<UploadGameImageProgress>? Progress)
    > tasks = [];

    public BaseMediaUploadSDK()
    {
        UNBridge.Call(Init);
        UNBridge.Listen(UploadGameImageProgressResult, CreateHandler<UploadGameImageProgress>(ReportProgress));
        UNBridge.Listen(UploadGameImageCompletionResult, CreateHandler<UploadGameImageCompletion>(Complete));
    }

    public void SdkAccessLocalImage(
        int sourceType,
        bool needCrop,
        JsonObject? extraParams,
        Action<AccessLocalImageResult>? callback
    )
    {
        var image = new JsonObject { ["source_type"] = sourceType, ["need_crop"] = needCrop };
        AddExtraParams(image, extraParams);
        // The timeout is disabled because the player may take any length of time to choose an
        // image.
        UNBridge.Call(AccessLocalImage, new JsonObject { ["params"] = image }, CreateHandler(callback), UNBridge.NoTimeout);
    }

    /// <summary>
    /// Returns the new task ID at once, before the result is known. The caller can compare it with
    /// the ID in later reports.
    /// </summary>
    public string SdkUploadGameImage(
        string? filePath,
        string? imageToken,
        JsonObject? extraParams,
        Action<UploadGameImageCompletion>? completion,
        Action<UploadGameImageProgress>? progress
    )
    {
        var image = new JsonObject { ["file_path"] = filePath ?? "", ["image_token"] = imageToken ?? "" };
        return Upload(UploadGameImage, image, extraParams, completion, progress);
    }

    public string SdkOneKeyUploadGameImage(
        int sourceType,
        bool needCrop,
        string? imageToken,
        JsonObject? extraParams,
        Action<UploadGameImageCompletion>? completion,
        Action<UploadGameImageProgress>? progress
    )
    {
        var image = new JsonObject
        {
            ["source_type"] = sourceType,
            ["need_crop"] = needCrop,
            ["image_token"] = imageToken ?? "",
        };
        return Upload(OneKeyUploadGameImage, image, extraParams, completion, progress);
    }

    string Upload(
        string target,
        JsonObject image,
        JsonObject? extraParams,
        Action<UploadGameImageCompletion>? completion,
        Action<UploadGameImageProgress>? progress
    )
    {
        // The ID is added to the image data before sending, so that the events can be matched to
        // this upload.
        string taskId = CreateTaskId();
        image["task_id"] = taskId;
        AddExtraParams(image, extraParams);
        // The completion event is checked as well as the request, since an upload without it could
        // not report its end. If either is unavailable, nothing is sent or stored, and the
        // completion handler goes to callbackRecovery. The caller still receives a task ID.
        if (!UNBridge.checkMethodEnable(target) || !UNBridge.checkMethodEnable(UploadGameImageCompletionResult))
        {
            UNBridge.callbackRecovery(CreateHandler(completion));
            return taskId;
        }
        // Must come before the call: an event raised while the request is being sent would
        // otherwise find no callbacks.
        tasks[taskId] = (completion, progress);
        UNBridge.Call(target, new JsonObject { ["params"] = image });
        return taskId;
    }

    /// <summary>
    /// Leaves the entry in place, because more progress may follow. A missing or unknown task ID
    /// yields a default tuple, so the action is null.
    /// </summary>
    void ReportProgress(UploadGameImageProgress report) =>
        SdkUtil.InvokeAction(tasks.GetValueOrDefault(report.taskId ?? "").Progress, report);

    void Complete(UploadGameImageCompletion report)
    {
        // The entry is removed before the callback runs, so a repeated completion or late progress
        // for this ID no longer reaches the caller.
        tasks.Remove(report.taskId ?? "", out var callbacks);
        SdkUtil.InvokeAction(callbacks.Completion, report);
    }

    public string SdkDownloadGameImage(string? imageUuid, Action<FetchGameImageResult>? callback) =>
        Fetch(FetchGameImage, new JsonObject { ["image_uuid"] = imageUuid ?? "" }, callback);

    public string SdkDownloadGameImages(string[]? imageUuids, Action<FetchGameImagesResult>? callback) =>
        Fetch(FetchGameImages, new JsonObject { ["image_uuids"] = ToJsonArray(imageUuids) }, callback);

    /// <summary>
    /// Discards the task ID that Fetch returns. Null texts are sent as JSON null here, not as empty
    /// strings.
    /// </summary>
    public void SdkFastRequestReview(string? imageToken, string? securityPolicy, Action<FastRequestReviewResult>? callback) =>
        Fetch(FastRequestReview, new JsonObject { ["image_token"] = imageToken, ["security_policy"] = securityPolicy }, callback);

    public string FetchGameRescaleImage(string? imageUuid, ushort width, ushort height, Action<FetchGameImageResult>? callback) =>
        FetchRescaled(FetchRescaleImage, "image_uuid", imageUuid ?? "", width, height, callback);

    public string FetchGameRescaleImages(
        string[]? imageUuids,
        ushort width,
        ushort height,
        Action<FetchGameImagesResult>? callback
    ) => FetchRescaled(FetchRescaleImages, "image_uuids", ToJsonArray(imageUuids), width, height, callback);

    /// <summary>
    /// The key and the type of the IDs vary together: "image_uuid" takes one string, "image_uuids"
    /// an array. The size is limited to 0 to 65535 by the parameter type.
    /// </summary>
    static string FetchRescaled<T>(string target, string key, JsonNode ids, ushort width, ushort height, Action<T>? callback)
        where T : new()
    {
        string taskId = CreateTaskId();
        var data = new JsonObject
        {
            [key] = ids,
            ["task_id"] = taskId,
            ["image_width"] = width,
            ["image_height"] = height,
        };
        UNBridge.Call(target, new JsonObject { ["data"] = data }, CreateHandler(callback));
        return taskId;
    }

    static string Fetch<T>(string target, JsonObject param, Action<T>? callback)
        where T : new()
    {
        string taskId = CreateTaskId();
        // Changes the object that was passed in, so callers must create a new one for each
        // request.
        param["task_id"] = taskId;
        UNBridge.Call(target, param, CreateHandler(callback));
        return taskId;
    }

    static QMUNCallbackHandler CreateHandler<T>(Action<T>? callback)
        where T : new() => QMUNCallbackHandler.Create(callback, typeof(T).Name, "Mediaupload");

    static string CreateTaskId() => Guid.NewGuid().ToString();

    /// <summary>
    /// A null array becomes an empty one, while null elements are kept as JSON null.
    /// </summary>
    static JsonArray ToJsonArray(string[]? texts) => new([.. (texts ?? []).Select(text => (JsonNode)text)]);

    /// <summary>
    /// The object becomes a child of the image data. It must not have a parent yet, or the
    /// assignment throws, so callers cannot reuse an object that is still attached to an earlier
    /// request.
    /// </summary>
    static void AddExtraParams(JsonObject image, JsonObject? extraParams)
    {
        if (extraParams is not null)
            image["extra_params"] = extraParams;
    }
}

/// <summary>Provides the shared <see cref="BaseMediaUploadSDK"/> instance.</summary>
public sealed class QMMediaUploadMgr : ServiceSingleton<QMMediaUploadMgr>
{
    QMMediaUploadMgr() { }

    public BaseMediaUploadSDK SDK { get; } = new();
}

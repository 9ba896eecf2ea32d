/*
 * Answers requests to select an image, to upload a given one, or to do both in one step. The
 * upload requests return at once: the private Upload awaits the image description, passes it to
 * Send, and raises imageUploadCompletion with the result or the error. Concurrent uploads keep
 * their state in locals and are told apart by taskId.
 */
using System.Text.Json.Nodes;
using Engine;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.ImageUploads))]

namespace Sdk.Desktop;

/// <summary>
/// Lets the player select images and uploads them. Several uploads can run concurrently. There is no review on a desktop, so all
/// images are accepted.
/// </summary>
[Raises("imageUploadProgress", "imageUploadCompletion")]
sealed class ImageUploads : PlatformService
{
    const int CameraSource = 2;

    [Answers("registerMediaUpload")]
    void Ignore() { }

    [Answers("accessLocalImage")]
    Task<JsonObject> SelectImage(JsonObject param) => SelectImage(param["params"]!);

    static async Task<JsonObject> SelectImage(JsonNode options)
    {
        if (DataUtils.GetInt(options, "source_type") == CameraSource)
            throw new RequestException(
                ErrorCode.MediaUploadUnsupportedDevice,
                "Images can only be selected, not taken with a camera."
            );
        // Nothing is awaited before this call, so the dialog opens on the caller's thread, which
        // must be the main thread.
        string path = await ImageDialog.SelectImage();
        return await Task.Run(() =>
        {
            JsonObject image = ImageFiles.Describe(path);
            // Without need_crop or an aspect ratio, the selected file itself is described.
            if (options["need_crop"]?.GetValue<bool>() != true || options["extra_params"] is not { } aspectRatio)
                return image;
            var (x, y) = (DataUtils.GetInt(aspectRatio, "aspect_x"), DataUtils.GetInt(aspectRatio, "aspect_y"));
            // Crop divides by both numbers, so they must be positive. With 1:1, a 1920x1080 image
            // becomes its central 1080x1080 part.
            if (x <= 0 || y <= 0)
                throw new RequestException(ErrorCode.MediaUploadAspectRatioOutOfRange, $"The aspect ratio {x}:{y} is not valid.");
            // A fresh name keeps crops apart and leaves the player's file unchanged. The returned
            // description refers to the crop.
            string croppedPath = Path.Combine(Path.GetTempPath(), $"{Guid.NewGuid()}.png");
            ImageFiles.Crop(path, x, y, croppedPath);
            return ImageFiles.Describe(croppedPath);
        });
    }

    [Answers("uploadGameImage")]
    void Upload(JsonObject param)
    {
        JsonNode options = param["params"]!;
        // Describing inside the task moves a missing or unsupported file into Upload's try block,
        // so it is reported by the event.
        _ = Upload(options, Task.Run(() => ImageFiles.Describe(DataUtils.GetString(options, "file_path"))));
    }

    [Answers("oneKeyUploadGameImage")]
    void SelectAndUpload(JsonObject param) => _ = Upload(param["params"]!, SelectImage(param["params"]!));

    async Task Upload(JsonNode options, Task<JsonObject> imageTask)
    {
        string taskId = DataUtils.GetString(options, "task_id");
        JsonObject result;
        try
        {
            result = await Send(await imageTask, taskId);
        }
        catch (Exception exception)
        {
            // The callers discard this task, so an exception that escaped here would go unnoticed.
            result = DesktopPlatform.CreateErrorAnswer(exception);
        }
        result["taskId"] = taskId;
        await Platform.Raise("imageUploadCompletion", result);
    }

    async Task<JsonObject> Send(JsonObject image, string taskId)
    {
        string path = DataUtils.GetString(image, "imagePath");
        string id = $"{taskId}.{DataUtils.GetString(image, "format")}";
        int reportedPercent = 0;
        try
        {
            await Uploads.Send(path, id, "image", "", progress: ReportProgress);
        }
        catch (RequestException exception)
        {
            throw new RequestException(ErrorCode.MediaUploadUploadFailed, exception.Message);
        }
        return new()
        {
            ["reviewResult"] = true,
            ["imagePath"] = path,
            ["imageUrl"] = Uploads.FindAddress(id),
            ["storeUri"] = id,
            ["imageInfo"] = image,
        };

        // Report each percentage once, regardless of the number of chunks.
        void ReportProgress(double fraction)
        {
            // A fraction of 0.256 gives 25 and raises 0.25; a following 0.259 gives 25 again and
            // is skipped. Zero is not raised at the start, because reportedPercent begins there.
            int percent = (int)(fraction * 100);
            if (percent == reportedPercent)
                return;
            reportedPercent = percent;
            _ = Platform.Raise("imageUploadProgress", new() { ["progress"] = percent / 100.0, ["taskId"] = taskId });
        }
    }
}

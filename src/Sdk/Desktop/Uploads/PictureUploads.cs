/*
 * Handles image selection and upload for the platform side. Choose returns a description of the
 * selected or cropped picture, and the private Upload takes such a description as a task, so that
 * both upload requests share one path through Send. Their outcome arrives as the event
 * imageUploadCompletion, not as an answer, with progress events before it.
 */
using System.Text.Json.Nodes;
using Engine;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.PictureUploads))]

namespace Sdk.Desktop;

/// <summary>
/// Lets the player select images and uploads them. Several uploads can run concurrently. There is no review on a desktop, so all
/// images are accepted.
/// </summary>
[Raises("imageUploadProgress", "imageUploadCompletion")]
sealed class PictureUploads : PlatformService
{
    const int Camera = 2;

    [Answers("registerMediaUpload")]
    void Ignore() { }

    [Answers("accessLocalImage")]
    Task<JsonObject> Choose(JsonObject param) => Choose(param["params"]!);

    static async Task<JsonObject> Choose(JsonNode wish)
    {
        if (DataUtils.GetInt(wish, "source_type") == Camera)
            throw new Refusal(ErrorCode.MediaUploadUnsupportedDevice, "Images can only be selected, not taken with a camera.");
        // The dialog needs the main thread, so this call must stay ahead of the switch to the
        // thread pool below.
        string path = await PictureDialog.Choose();
        return await Task.Run(() =>
        {
            JsonObject picture = Pictures.Describe(path);
            // Cropping needs both the flag and extra_params; otherwise the selected picture is
            // returned as it is.
            if (wish["need_crop"]?.GetValue<bool>() != true || wish["extra_params"] is not { } shape)
                return picture;
            var (x, y) = (DataUtils.GetInt(shape, "aspect_x"), DataUtils.GetInt(shape, "aspect_y"));
            if (x <= 0 || y <= 0)
                throw new Refusal(ErrorCode.MediaUploadAspectRatioOutOfRange, $"The aspect ratio {x}:{y} is not valid.");
            // The GUID gives each crop its own file, so that concurrent selections do not
            // overwrite each other.
            string cut = Path.Combine(Path.GetTempPath(), $"{Guid.NewGuid()}.png");
            Pictures.Cut(path, x, y, cut);
            return Pictures.Describe(cut);
        });
    }

    [Answers("uploadGameImage")]
    void Upload(JsonObject param)
    {
        JsonNode wish = param["params"]!;
        _ = Upload(wish, Task.Run(() => Pictures.Describe(DataUtils.GetString(wish, "file_path"))));
    }

    /// <summary>
    /// Choose is async, so a refused camera or a closed dialog fails its task instead of throwing
    /// here, and Upload turns that into the completion event.
    /// </summary>
    [Answers("oneKeyUploadGameImage")]
    void ChooseAndUpload(JsonObject param) => _ = Upload(param["params"]!, Choose(param["params"]!));

    async Task Upload(JsonNode wish, Task<JsonObject> choice)
    {
        string task = DataUtils.GetString(wish, "task_id");
        JsonObject result;
        try
        {
            // Awaiting the choice inside the try block gives selection errors the same treatment
            // as upload errors.
            result = await Send(await choice, task);
        }
        catch (Exception fault)
        {
            result = DesktopPlatform.Explain(fault);
        }
        // Added to successes and failures alike, so that the receiver can match the event to its
        // upload.
        result["taskId"] = task;
        await Platform.Raise("imageUploadCompletion", result);
    }

    async Task<JsonObject> Send(JsonObject picture, string task)
    {
        string path = DataUtils.GetString(picture, "imagePath");
        // Task "7" with a png picture gives "7.png", which names the upload, is looked up for
        // imageUrl and is returned as storeUri.
        string id = $"{task}.{DataUtils.GetString(picture, "format")}";
        int told = 0;
        try
        {
            await Uploads.Send(path, id, "image", "", progress: Tell);
        }
        catch (Refusal refusal)
        {
            // Replaces the code of the refusal with the one for failed uploads, but keeps its
            // message.
            throw new Refusal(ErrorCode.MediaUploadUploadFailed, refusal.Message);
        }
        return new()
        {
            ["reviewResult"] = true,
            ["imagePath"] = path,
            ["imageUrl"] = Uploads.Find(id),
            ["storeUri"] = id,
            ["imageInfo"] = picture,
        };

        // Report each percentage once, regardless of the number of chunks.
        void Tell(double part)
        {
            // The cast cuts off decimals, so 0.999 still counts as 99 and only a full 1.0 reports
            // 100.
            int percent = (int)(part * 100);
            if (percent == told)
                return;
            told = percent;
            _ = Platform.Raise("imageUploadProgress", new() { ["progress"] = percent / 100.0, ["taskId"] = task });
        }
    }
}

using Engine;
using Engine.UI;
using Engine.Video;
using Interpreter.Binding;
using ScriptHost;

/// <summary>
/// Plays videos for scripts. They register an object that has a video player, and an image when the video is to be a part of the UI,
/// and hear when a clip is ready and when it has ended.
/// </summary>
[ScriptApi]
public static class VideosManager
{
    static SceneObject? img;
    static PyObject? videoPlayerPrepare;
    static PyObject? videoPlayerplayEnd;

    /// <summary>It was paused while its clip was being prepared, and does not begin when that is ready.</summary>
    static VideoPlayer? held;

    public static void ObjectRegister(SceneObject? obj, PyObject? Prepare, PyObject? playEnd)
    {
        Debug.Log($"timeline: PlaySingleVideo{obj}{Prepare}{playEnd}");
        (img, videoPlayerPrepare, videoPlayerplayEnd) = (obj, Prepare, playEnd);
    }

    public static void ClearRegister() => (img, videoPlayerPrepare, videoPlayerplayEnd) = (null, null, null);

    /// <param name="param">None plays it from its beginning, in the object's image or over the main camera's picture.</param>
    public static void PlaySingleVideo(VideoClip? videoClip, VideoClipParam? param)
    {
        if (!videoClip.Exists() || !img.Exists() || img.GetComponent<VideoPlayer>() is not { } player)
        {
            Debug.LogError("clip is null");
            return;
        }
        Debug.Log("timeline: PlaySingleVideo");
        param ??= new() { tartget = img.GetComponent<RawImage>() is null ? VideoTarget.Camera : VideoTarget.RenderTexture };
        ResetPlayVideo(player, videoClip);
        ApplyVideoParam(player, param);
        // Once, however often the player is used.
        player.prepareCompleted -= OnPrepareFinishend;
        player.prepareCompleted += OnPrepareFinishend;
        player.endReached -= OnPlayFinishend;
        player.endReached += OnPlayFinishend;
        held = null;
        player.Prepare();
    }

    /// <summary>Ends what the player shows, and makes it ready for another clip.</summary>
    [NoVAzaviz]
    public static void ResetPlayVideo(VideoPlayer? v, VideoClip videoClip)
    {
        if (!v.Exists())
            return;
        v.Stop();
        v.targetTexture = null;
        v.targetCamera = null;
        Engine.Object.Destroy(v.GetComponent<VideoOverScenes>());
        v.clip = videoClip;
        v.playOnCreate = false;
        v.waitForFirstFrame = true;
        v.skipOnDrop = true;
    }

    [NoVAzaviz]
    public static void ApplyVideoParam(VideoPlayer v, VideoClipParam param)
    {
        v.GetOrAddComponent<VideoTexture>().isWanted = param.tartget == VideoTarget.RenderTexture;
        if (param.tartget == VideoTarget.Camera)
        {
            v.targetCamera = Camera.main;
            v.sceneObject.AddComponent<VideoOverScenes>();
        }
        else if (param.tartget != VideoTarget.RenderTexture)
            Debug.LogError($"{param.tartget}类型需要添加处理代码");
        v.time = param.startTime;
    }

    public static void OnPrepareFinishend(VideoPlayer player)
    {
        Debug.Log("timeline: OnPrepareFinishend");
        player.GetComponent<VideoTexture>()?.GiveTo(player);
        videoPlayerPrepare?.PyObjectCall(player);
        // Another object may have been registered since.
        if (player.GetComponent<RawImage>() is { } image)
            image.texture = player.targetTexture;
        player.GetComponent<VideoTexture>()?.ReleaseUnused();
        if (held != player)
            player.Play();
        else
            held = null;
    }

    public static void OnPlayFinishend(VideoPlayer player)
    {
        Debug.Log("timeline: OnPlayFinishend");
        videoPlayerplayEnd?.PyObjectCall(player);
    }

    public static void PauseSingleVideo()
    {
        if (!img.Exists())
        {
            Debug.LogError("img is null");
            return;
        }
        if (img.GetComponent<VideoPlayer>() is not { } player)
            return;
        if (!player.isPrepared)
            held = player;
        player.Pause();
    }
}

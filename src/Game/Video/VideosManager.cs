using Engine;
using Engine.UI;
using Engine.Video;
using Interpreter.Binding;
using ScriptHost;

/// <summary>
/// Plays videos for scripts. Scripts register an object with a video player, which also needs an image if the video is part of
/// the UI. They are notified when a clip is ready and when it has ended.
/// </summary>
[ScriptApi]
public static class VideosManager
{
    static SceneObject? videoObject;
    static PyObject? videoPlayerPrepare;
    static PyObject? videoPlayerplayEnd;

    /// <summary>The player that was paused while its clip was being prepared. It does not start when the clip is ready.</summary>
    static VideoPlayer? pausedPlayer;

    public static void ObjectRegister(SceneObject? obj, PyObject? Prepare, PyObject? playEnd)
    {
        Debug.Log($"timeline: PlaySingleVideo{obj}{Prepare}{playEnd}");
        (videoObject, videoPlayerPrepare, videoPlayerplayEnd) = (obj, Prepare, playEnd);
    }

    public static void ClearRegister() => (videoObject, videoPlayerPrepare, videoPlayerplayEnd) = (null, null, null);

    /// <summary>Prepares a clip and plays it on the registered object.</summary>
    /// <param name="param">
    /// The playback options. With None, the clip is played from the beginning, in the object's image or, if it has none, in front
    /// of the main camera's view.
    /// </param>
    public static void PlaySingleVideo(VideoClip? videoClip, VideoClipParam? param)
    {
        if (!videoClip.Exists() || !videoObject.Exists() || videoObject.GetComponent<VideoPlayer>() is not { } player)
        {
            Debug.LogError("clip is null");
            return;
        }
        Debug.Log("timeline: PlaySingleVideo");
        param ??= new()
        {
            tartget = videoObject.GetComponent<RawImage>() is null ? VideoTarget.Camera : VideoTarget.RenderTexture,
        };
        ResetPlayVideo(player, videoClip);
        ApplyVideoParam(player, param);
        // Subscribe only once, even if the player is used repeatedly.
        player.prepareCompleted -= OnPrepareFinishend;
        player.prepareCompleted += OnPrepareFinishend;
        player.endReached -= OnPlayFinishend;
        player.endReached += OnPlayFinishend;
        pausedPlayer = null;
        player.Prepare();
    }

    /// <summary>Stops a video player, resets its targets and assigns a clip to it.</summary>
    [NoVAzaviz]
    public static void ResetPlayVideo(VideoPlayer? v, VideoClip videoClip)
    {
        if (!v.Exists())
            return;
        v.Stop();
        v.targetTexture = null;
        v.targetCamera = null;
        Engine.Object.Destroy(v.GetComponent<MainCameraVideo>());
        v.clip = videoClip;
        v.playOnCreate = false;
        v.waitForFirstFrame = true;
        v.skipOnDrop = true;
    }

    [NoVAzaviz]
    public static void ApplyVideoParam(VideoPlayer v, VideoClipParam param)
    {
        v.GetOrAddComponent<VideoTexture>().isTextureTarget = param.tartget == VideoTarget.RenderTexture;
        if (param.tartget == VideoTarget.Camera)
        {
            v.targetCamera = Camera.main;
            v.sceneObject.AddComponent<MainCameraVideo>();
        }
        else if (param.tartget != VideoTarget.RenderTexture)
            Debug.LogError($"{param.tartget}类型需要添加处理代码");
        v.time = param.startTime;
    }

    public static void OnPrepareFinishend(VideoPlayer player)
    {
        Debug.Log("timeline: OnPrepareFinishend");
        player.GetComponent<VideoTexture>()?.AssignTexture(player);
        videoPlayerPrepare?.PyObjectCall(player);
        // Another object may have been registered in the meantime.
        if (player.GetComponent<RawImage>() is { } image)
            image.texture = player.targetTexture;
        player.GetComponent<VideoTexture>()?.ReleaseUnused();
        if (pausedPlayer != player)
            player.Play();
        else
            pausedPlayer = null;
    }

    public static void OnPlayFinishend(VideoPlayer player)
    {
        Debug.Log("timeline: OnPlayFinishend");
        videoPlayerplayEnd?.PyObjectCall(player);
    }

    public static void PauseSingleVideo()
    {
        if (!videoObject.Exists())
        {
            Debug.LogError("img is null");
            return;
        }
        if (videoObject.GetComponent<VideoPlayer>() is not { } player)
            return;
        if (!player.isPrepared)
            pausedPlayer = player;
        player.Pause();
    }
}

using Engine;
using Engine.Video;

/// <summary>The target on which a video is shown.</summary>
public enum VideoTarget
{
    /// <summary>In front of the main camera's view.</summary>
    Camera = 0,

    /// <summary>A texture, which the image of the registered object shows.</summary>
    RenderTexture = 1,
}

/// <summary>The playback options of a video. Scripts cannot create an instance; they pass None instead.</summary>
[ScriptApi(WithoutMembers = true)]
public sealed class VideoClipParam
{
    /// <summary>The start time in seconds.</summary>
    public double startTime;

    /// <summary>Not used. Videos play at normal speed.</summary>
    public float speed = 1f;
    public VideoTarget tartget;

    /// <summary>Not used. The clip is a separate argument of <see cref="VideosManager.PlaySingleVideo"/>.</summary>
    public VideoClip? videoClip;
}

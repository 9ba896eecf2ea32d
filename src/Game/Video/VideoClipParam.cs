using Engine;
using Engine.Video;

/// <summary>Where the picture of a video goes.</summary>
public enum VideoTarget
{
    /// <summary>Over what the main camera shows.</summary>
    Camera = 0,

    /// <summary>Into a texture that the registered object's image shows.</summary>
    RenderTexture = 1,
}

/// <summary>How a clip is to be played. Scripts have none and give None.</summary>
[ScriptApi(WithoutMembers = true)]
public sealed class VideoClipParam
{
    /// <summary>In seconds.</summary>
    public double startTime;
    public float speed = 1f;
    public VideoTarget tartget;
    public VideoClip? videoClip;
}

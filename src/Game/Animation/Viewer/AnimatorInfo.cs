using Engine;

namespace VoskEngine;

/// <summary>The actions of a character that authors look at in the viewer.</summary>
public sealed class AnimatorInfo : SettingsAsset
{
    public List<ActionInfo> actions = [];
    public List<string> filePathList = [];
    public List<string> fileGuids = [];
}

/// <summary>What happens in the course of an action.</summary>
[Stored]
public sealed class ActionInfo
{
    public string name = "";
    public List<AnimClipInfo> clips = [];

    /// <summary>Kept for authors.</summary>
    public List<string> anims = [];
    public float timelineLength = -1f;
}

/// <summary>A moment of an action.</summary>
[Stored]
public sealed class AnimClipInfo
{
    /// <summary>What happens: "hit", "playeffect", "end" and the like.</summary>
    public string funcName = "";
    public string stringParam = "";
    public float fixedTime = -1f;
    public Color color = new(0f, 0f, 1f, 1f);

    /// <summary>Seconds from the beginning of the action.</summary>
    public float start;
    public float duration;
}

using Engine;

namespace VoskEngine;

/// <summary>The actions of a character that the action viewer can play.</summary>
public sealed class AnimatorInfo : SettingsAsset
{
    public List<ActionInfo> actions = [];
    public List<string> filePathList = [];
    public List<string> fileGuids = [];
}

/// <summary>A spell or another state that the action viewer can play, with the events that occur during it.</summary>
[Stored]
public sealed class ActionInfo
{
    public string name = "";
    public List<AnimClipInfo> clips = [];

    /// <summary>Not used by the client. Authoring tools store data here.</summary>
    public List<string> anims = [];
    public float timelineLength = -1f;
}

/// <summary>An event that occurs during an action, such as a hit or an effect.</summary>
[Stored]
public sealed class AnimClipInfo
{
    /// <summary>The type of the event, such as "hit", "playeffect" or "end".</summary>
    public string funcName = "";
    public string stringParam = "";
    public float fixedTime = -1f;
    public Color color = new(0f, 0f, 1f, 1f);

    /// <summary>The time in seconds from the start of the action.</summary>
    public float start;
    public float duration;
}

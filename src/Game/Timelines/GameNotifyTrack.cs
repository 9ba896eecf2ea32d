using Engine;
using Engine.Playables;
using Engine.Timelines;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Notifies scripts of events in a timeline. When the timeline starts, the scripts receive all its dialogue lines with their
/// times.
/// </summary>
public sealed class GameNotifyTrack : TimelineTrack
{
    public override Playable CreateTrackMixer(PlayableGraph graph, SceneObject go, int inputCount)
    {
        Debug.Log("GameNotifyTrack CreateTrackMixer");
        TimelineClip[] lines = [.. clips.Where(clip => clip.asset is GameNotifyClip { template.notifyType: NotifyType.Dialog })];
        if (lines.Length > 0 && VAzavizEnv.isInited)
            VAzavizEnv.PyCall(
                "ui.utils.ui_utils",
                "ShowTimelineDialogue",
                Array.ConvertAll(lines, line => line.start),
                Array.ConvertAll(lines, line => line.duration),
                Array.ConvertAll(lines, line => ((GameNotifyClip)line.asset!).template.param1)
            );
        return base.CreateTrackMixer(graph, go, inputCount);
    }
}

public sealed class GameNotifyClip : PlayableAsset
{
    public GameNotifyClipBehaviour template = new();

    public override Playable CreatePlayable(PlayableGraph graph, SceneObject owner) =>
        ScriptPlayable<GameNotifyClipBehaviour>.FromTemplate(graph, template);
}

[Stored]
public sealed class GameNotifyClipBehaviour : PlayableBehaviour
{
    public NotifyType notifyType;

    /// <summary>The name of the sound event, the dialogue line, or the name of the game event.</summary>
    public string param1 = "";

    /// <summary>The parameter of the game event.</summary>
    public string param2 = "";

    public override void OnBehaviourPlay(Playable playable)
    {
        if (!VAzavizEnv.isInited)
            return;
        if (notifyType == NotifyType.GlobalEvent)
            VAzavizEnv.PyCall("game_manager", "DistachGlobalEvent", param1, param2);
        else if (notifyType == NotifyType.Wwise)
            VAzavizEnv.PyCall("wwise_manager", "DistachPlayDialogEvent", param1);
    }
}

public enum NotifyType
{
    Wwise = 0,
    Dialog = 1,
    GlobalEvent = 2,
}

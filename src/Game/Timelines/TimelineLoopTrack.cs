using System.Globalization;
using Engine;
using Engine.Playables;
using Engine.Timelines;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Marks sections of a timeline that scripts can repeat. Scripts are notified at the start and the end of a section, and can then
/// set the time of the timeline back.
/// </summary>
public sealed class TimelineLoopTrack : TimelineTrack
{
    public override Playable CreateTrackMixer(PlayableGraph graph, SceneObject go, int inputCount)
    {
        foreach (TimelineClip clip in clips)
            if (clip.asset is TimelineLoopClip section)
                section.startTime = section.template.startTime = clip.start;
        return base.CreateTrackMixer(graph, go, inputCount);
    }
}

public sealed class TimelineLoopClip : PlayableAsset
{
    public TimelineLoopClipBehaviour template = new();

    /// <summary>The start time of the section in seconds. The track sets this field.</summary>
    public double startTime;

    public override Playable CreatePlayable(PlayableGraph graph, SceneObject owner) =>
        ScriptPlayable<TimelineLoopClipBehaviour>.FromTemplate(graph, template);
}

[Stored]
public sealed class TimelineLoopClipBehaviour : PlayableBehaviour
{
    public double startTime;

    bool isPlay;

    public override void OnBehaviourPlay(Playable playable)
    {
        isPlay = true;
        NotifyScripts("on_timeline_loop_clip_play");
    }

    public override void OnBehaviourPause(Playable playable)
    {
        if (!isPlay)
            return;
        isPlay = false;
        NotifyScripts("on_timeline_loop_clip_pause");
    }

    void NotifyScripts(string eventName)
    {
        if (!VAzavizEnv.isInited)
            return;
        string start = startTime.ToString(CultureInfo.InvariantCulture);
        VAzavizEnv.PyCall("TimeLineGlobal", "DistachGlobalEvent", eventName, start);
        VAzavizEnv.PyCall("game_manager", "DistachGlobalEvent", eventName, start);
    }
}

using Engine;
using Engine.Playables;
using Engine.Timelines;
using ScriptHost;

namespace VoskEngine;

/// <summary>Lets a character run, stand or jump.</summary>
[ScriptApi]
public sealed class MixAnimationTrack : TimelineTrack
{
    public override Type boundType => typeof(MixAnimationMecanim);

    public override Playable CreateTrackMixer(PlayableGraph graph, SceneObject go, int inputCount)
    {
        if (HotFix.Replaces(314, out Playable result, this, graph, go, inputCount))
            return result;
        return new ScriptPlayable<MixAnimationBehaviour>(graph, new(), inputCount);
    }
}

/// <summary>Does nothing. The clips control the character directly.</summary>
public sealed class MixAnimationBehaviour : PlayableBehaviour;

public sealed class MixAnimationPlayClip : PlayableAsset
{
    [Stored]
    MixAnimationClipBehaviour template = new();

    /// <summary>The action: "Run", "Idle" or "Jump".</summary>
    public string action = "None";

    public override ClipCaps clipCaps => ClipCaps.Blending;

    public override Playable CreatePlayable(PlayableGraph graph, SceneObject owner)
    {
        var playable = ScriptPlayable<MixAnimationClipBehaviour>.FromTemplate(graph, template);
        playable.behaviour.action = action;
        return playable;
    }
}

/// <summary>
/// Performs an action once each time its clip starts. If the character is not ready yet, the action waits until the character
/// is ready.
/// </summary>
[Stored]
public sealed class MixAnimationClipBehaviour : PlayableBehaviour
{
    const int JumpState = 12;

    public string action = "None";

    bool firstProcess;

    public override void OnBehaviourPlay(Playable playable) => firstProcess = true;

    public override void ProcessFrame(Playable playable, Engine.Object? target)
    {
        if (!firstProcess || target is not MixAnimationMecanim { isInited: true } driver)
            return;
        Debug.Log("========" + action);
        firstProcess = false;
        // Dead characters stay where they are.
        if (driver.IsDying)
            return;
        if (action == "Run")
            driver.Run(1);
        else if (action == "Idle")
            driver.Stand(1);
        else if (action == "Jump")
            driver.ToState(JumpState);
    }
}

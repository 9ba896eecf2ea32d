using Engine;
using Engine.Playables;
using ScriptHost;
using VoskEngine.Animations;

namespace VoskEngine.Playables;

/// <summary>Plays a section of an animation clip. See <see cref="FlexibleClipPlayableBehaviour"/>.</summary>
[ScriptApi]
[method: NoVAzaviz]
public sealed class FlexibleClipPlayable(ScriptPlayable<FlexibleClipPlayableBehaviour> handle) : Playable(handle)
{
    /// <summary>Creates a playable for a section of a clip.</summary>
    /// <param name="start">
    /// The start of the section as a fraction of the clip's length. The same applies to <paramref name="end"/>.
    /// </param>
    public static FlexibleClipPlayable Create(
        PlayableGraph graph,
        AnimationClip? clip,
        double start,
        double end,
        double speed,
        bool needLoop
    )
    {
        if (HotFix.Replaces(622, out FlexibleClipPlayable result, graph, clip, start, end, speed, needLoop))
            return result;
        return new(FlexibleClipPlayableBehaviour.Create(graph.GetHandle(), clip, start, end, speed, needLoop));
    }

    public double GetClipLength()
    {
        if (HotFix.Replaces(623, out double result, this))
            return result;
        return handle.behaviour.GetClipLength();
    }

    /// <inheritdoc cref="FlexibleClipPlayableBehaviour.SetPassedTime"/>
    public void SetPassedTime(double time)
    {
        if (HotFix.Replaces(624, this, time))
            return;
        handle.behaviour.SetPassedTime(time);
    }

    public void SetClip(AnimationClip? clip, double start, double end, double speed, bool needLoop)
    {
        if (HotFix.Replaces(625, this, clip, start, end, speed, needLoop))
            return;
        handle.behaviour.SetClip(clip, start, end, speed, needLoop, false);
    }

    /// <summary>Sets a function that is called once, when a clip that does not loop has ended.</summary>
    public void SetEndCallback(Action? endCallback)
    {
        if (HotFix.Replaces(626, this, endCallback))
            return;
        handle.behaviour.SetEndCallback(endCallback);
    }
}

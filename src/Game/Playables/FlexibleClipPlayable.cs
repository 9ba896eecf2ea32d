using Engine;
using Engine.Playables;
using ScriptHost;
using VoskEngine.Animations;

namespace VoskEngine.Playables;

/// <summary>Plays a part of a clip, see <see cref="FlexibleClipPlayableBehaviour"/>.</summary>
[ScriptApi]
[method: NoVAzaviz]
public sealed class FlexibleClipPlayable(ScriptPlayable<FlexibleClipPlayableBehaviour> handle) : Playable(handle)
{
    /// <param name="start">Where it begins, as a share of the clip's length; <paramref name="end"/> likewise.</param>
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

    /// <summary>Called once, when a clip that does not loop has come to its end.</summary>
    public void SetEndCallback(Action? endCallback)
    {
        if (HotFix.Replaces(626, this, endCallback))
            return;
        handle.behaviour.SetEndCallback(endCallback);
    }
}

/*
 * Ties the source playable of a script graph to an Animator through an engine output handle, which
 * Create sets. The other methods reach the engine through GetHandle, which throws if the instance
 * was made without Create. Each method first offers the call to HotFix under its own number and
 * returns early if it is replaced.
 */
using Engine;
using Engine.Playables;
using ScriptHost;

namespace VoskEngine.Playables;

/// <summary>Applies the result of a playable graph to a character.</summary>
[ScriptApi]
public sealed class AnimationPlayableOutput
{
    AnimationOutput? handle;

    public static AnimationPlayableOutput Create(PlayableGraph graph, string name, Animator target)
    {
        if (HotFix.Replaces(615, out AnimationPlayableOutput result, graph, name, target))
            return result;
        return new() { handle = new(graph.GetHandle(), target) { name = name } };
    }

    public Playable? GetSourcePlayable()
    {
        if (HotFix.Replaces(616, out Playable? result, this))
            return result;
        // Null means either that no source is set or that the source has no script object.
        return Playable.GetClsObj(GetHandle().source);
    }

    public void SetSourcePlayable(Playable? playable)
    {
        if (HotFix.Replaces(617, this, playable))
            return;
        GetHandle().source = playable?.GetHandle();
    }

    public void SetWeight(float weight)
    {
        if (HotFix.Replaces(618, this, weight))
            return;
        GetHandle().weight = weight;
    }

    public AnimationOutput GetHandle()
    {
        if (HotFix.Replaces(619, out AnimationOutput result, this))
            return result;
        return handle ?? throw new InvalidOperationException("The output must be created with AnimationPlayableOutput.Create.");
    }
}

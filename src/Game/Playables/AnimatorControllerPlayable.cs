using Engine;
using Engine.Playables;
using ScriptHost;

namespace VoskEngine.Playables;

/// <summary>Runs an animator controller in a playable graph.</summary>
[ScriptApi]
[method: NoVAzaviz]
public sealed class AnimatorControllerPlayable(ControllerPlayable handle) : Playable(handle)
{
    public static AnimatorControllerPlayable Create(PlayableGraph graph, AnimatorControllerBase ctrl)
    {
        if (HotFix.Replaces(620, out AnimatorControllerPlayable result, graph, ctrl))
            return result;
        return new(new(graph.GetHandle(), ctrl));
    }

    /// <summary>Sets a numeric parameter of the controller.</summary>
    /// <param name="id">The hash of the parameter's name.</param>
    public void SetFloat(int id, float value)
    {
        if (HotFix.Replaces(621, this, id, value))
            return;
        handle.SetFloat(id, value);
    }

    public void SetFloat(string name, float value)
    {
        if (HotFix.Replaces(621, this, name, value))
            return;
        handle.SetFloat(name, value);
    }
}

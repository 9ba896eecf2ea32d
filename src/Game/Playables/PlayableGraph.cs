using Engine;
using Engine.Playables;
using ScriptHost;
using Handle = Engine.Playables.PlayableGraph;

namespace VoskEngine.Playables;

/// <summary>A graph in which scripts combine animations.</summary>
[ScriptApi]
public sealed class PlayableGraph
{
    Handle? handle;

    public static PlayableGraph Create(string name)
    {
        if (HotFix.Replaces(636, out PlayableGraph result, name))
            return result;
        return new() { handle = new(name) };
    }

    /// <summary>Sets the clock of the graph.</summary>
    /// <param name="value">0 = audio clock, 1 = game time, 2 = unscaled time, 3 = only updated by code.</param>
    public void SetTimeUpdateMode(int value)
    {
        if (HotFix.Replaces(637, this, value))
            return;
        GetHandle().clock = (PlayableClock)value;
    }

    public void Play()
    {
        if (HotFix.Replaces(638, this))
            return;
        GetHandle().Play();
    }

    public void Stop()
    {
        if (HotFix.Replaces(639, this))
            return;
        GetHandle().Stop();
    }

    /// <summary>Destroys the graph and all its playables.</summary>
    public void Destroy()
    {
        if (HotFix.Replaces(640, this))
            return;
        GetHandle().Destroy();
    }

    public Handle GetHandle()
    {
        if (HotFix.Replaces(641, out Handle result, this))
            return result;
        return handle ?? throw new InvalidOperationException("The graph must be created with PlayableGraph.Create.");
    }
}

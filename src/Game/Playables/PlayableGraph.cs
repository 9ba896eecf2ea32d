using Engine;
using Engine.Playables;
using ScriptHost;
using Handle = Engine.Playables.PlayableGraph;

namespace VoskEngine.Playables;

/// <summary>What scripts put animations together in.</summary>
[ScriptApi]
public sealed class PlayableGraph
{
    Handle? _handle;

    public static PlayableGraph Create(string name)
    {
        if (HotFix.Replaces(636, out PlayableGraph result, name))
            return result;
        return new() { _handle = new(name) };
    }

    /// <param name="value">0 for the clock of sounds, 1 for game time, 2 for the time on the clock; with 3 only code moves it on.</param>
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

    /// <summary>Ends the graph with all that is in it.</summary>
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
        return _handle ?? throw new InvalidOperationException("the graph was not made by Create");
    }
}

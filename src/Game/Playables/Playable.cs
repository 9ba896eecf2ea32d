using Engine;
using ScriptHost;
using Handle = Engine.Playables.Playable;

namespace VoskEngine.Playables;

/// <summary>
/// The base class for playables in scripts. Each playable of the engine has at most one such object, so that scripts get the same
/// object again when they query a connection.
/// </summary>
[ScriptApi]
public class Playable
{
    static readonly Dictionary<Handle, Playable> clsObjs = [];

    readonly Handle handle;

    public Playable(Handle handle)
    {
        if (!clsObjs.TryAdd(handle, this))
            throw new ArgumentException("The handle already has a playable. Use GetClsObj to get it.");
        this.handle = handle;
        handle.Destroyed += static destroyed => clsObjs.Remove(destroyed);
    }

    /// <summary>Returns the object for a playable of the engine, or null if it has none.</summary>
    public static Playable? GetClsObj(Handle? handle)
    {
        if (HotFix.Replaces(627, out Playable? result, handle))
            return result;
        return handle is null ? null : clsObjs.GetValueOrDefault(handle);
    }

    public void SetSpeed(double speed)
    {
        if (HotFix.Replaces(628, this, speed))
            return;
        handle.speed = speed;
    }

    /// <summary>Adds an input and returns its index.</summary>
    /// <param name="sourceOutputIndex">Not used. Playables have only one output.</param>
    public int AddInput(Playable sourcePlayable, int sourceOutputIndex, float weight)
    {
        if (HotFix.Replaces(629, out int result, this, sourcePlayable, sourceOutputIndex, weight))
            return result;
        return handle.AddInput(sourcePlayable.handle, weight);
    }

    public Playable? GetInput(int inputPort)
    {
        if (HotFix.Replaces(630, out Playable? result, this, inputPort))
            return result;
        return GetClsObj(handle.GetInput(inputPort));
    }

    public void SetInputWeight(int inputIndex, float weight)
    {
        if (HotFix.Replaces(631, this, inputIndex, weight))
            return;
        handle.SetInputWeight(inputIndex, weight);
    }

    /// <summary>Connects a playable to an existing input.</summary>
    /// <param name="sourceOutputIndex">Not used. Playables have only one output.</param>
    public void ConnectInput(int inputIndex, Playable sourcePlayable, int sourceOutputIndex, float weight)
    {
        if (HotFix.Replaces(632, this, inputIndex, sourcePlayable, sourceOutputIndex, weight))
            return;
        handle.Connect(inputIndex, sourcePlayable.handle, weight);
    }

    public void DisconnectInput(int inputPort)
    {
        if (HotFix.Replaces(633, this, inputPort))
            return;
        handle.Disconnect(inputPort);
    }

    public void Destroy()
    {
        if (HotFix.Replaces(634, this))
            return;
        handle.Destroy();
    }

    public Handle GetHandle()
    {
        if (HotFix.Replaces(635, out Handle result, this))
            return result;
        return handle;
    }
}

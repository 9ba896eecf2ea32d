using System.Collections;
using Engine.Events;

namespace Engine;

/// <summary>An operation that takes several frames. A routine can yield it to wait for its end.</summary>
[ScriptApi]
public class AsyncOperation : IEnumerator
{
    Action<AsyncOperation>? completionListeners;

    public bool isDone { get; private set; }

    /// <summary>Gets the progress from 0 to 1.</summary>
    public float progress { get; protected set; }

    /// <summary>
    /// Raised on the main thread when the operation is done. A listener that is added later is called immediately.
    /// </summary>
    public event Action<AsyncOperation>? Completed
    {
        add
        {
            if (isDone)
                value?.Invoke(this);
            else
                completionListeners += value;
        }
        remove => completionListeners -= value;
    }

    object? IEnumerator.Current => null;

    bool IEnumerator.MoveNext() => !isDone;

    void IEnumerator.Reset() { }

    protected internal void Finish()
    {
        isDone = true;
        progress = 1f;
        var listeners = completionListeners;
        completionListeners = null;
        Listeners.Call(listeners, this);
    }
}

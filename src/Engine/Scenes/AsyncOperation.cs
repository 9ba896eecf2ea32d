using System.Collections;
using Engine.Events;

namespace Engine;

/// <summary>Something that takes several frames. A routine can wait for it.</summary>
[ScriptApi]
public class AsyncOperation : IEnumerator
{
    Action<AsyncOperation>? completed;

    public bool isDone { get; private set; }

    /// <summary>How much is done, 0 to 1.</summary>
    public float progress { get; protected set; }

    /// <summary>Raised on the main thread when all is done; for who comes later at once.</summary>
    public event Action<AsyncOperation>? Completed
    {
        add
        {
            if (isDone)
                value?.Invoke(this);
            else
                completed += value;
        }
        remove => completed -= value;
    }

    object? IEnumerator.Current => null;

    bool IEnumerator.MoveNext() => !isDone;

    void IEnumerator.Reset() { }

    protected internal void Finish()
    {
        isDone = true;
        progress = 1f;
        var listeners = completed;
        completed = null;
        Listeners.Call(listeners, this);
    }
}

using System.Collections.Concurrent;
using Debug = Engine.Debug;

namespace Kaldor;

/// <summary>
/// The queue of callbacks for scripts. Downloads add callbacks on any thread. The callbacks run on the main thread, in order,
/// once per frame or when a blocking script calls <see cref="VOSKKaldor.KaldorManager.SyncUpdate"/>.
/// </summary>
static class CallbackQueue
{
    static readonly ConcurrentQueue<Action> callbacks = new();

    public static void Add(Action callback) => callbacks.Enqueue(callback);

    /// <summary>
    /// Runs the callbacks that are queued when the method is called. A callback may call this method, which then runs the
    /// remaining callbacks.
    /// </summary>
    public static void Run()
    {
        for (int remaining = callbacks.Count; remaining > 0 && callbacks.TryDequeue(out var callback); remaining--)
        {
            try
            {
                callback();
            }
            catch (Exception e)
            {
                Debug.LogException(e);
            }
        }
    }
}

using System.Collections;
using Engine;

namespace UNBridgeLib;

/// <summary>Hands work to the main thread, for its next frame or for a later one, and away from it.</summary>
public sealed class Loom : Component
{
    /// <summary>The most actions of <see cref="RunAsync"/> that run at the same time.</summary>
    public const int maxThreads = 8;

    static readonly SemaphoreSlim free = new(maxThreads);
    static Loom? _current;

    /// <summary>Makes the object on which waiting actions live. It stays when scenes change.</summary>
    public static void Initialize()
    {
        if (_current.Exists())
            return;
        var holder = new SceneObject("Loom");
        DontDestroyOnLoad(holder);
        _current = holder.AddComponent<Loom>();
    }

    public static Loom? Current
    {
        get
        {
            Initialize();
            return _current;
        }
    }

    /// <summary>Any thread may ask. The actions run in their order; the fault of one is logged and does not touch the others.</summary>
    /// <param name="time">How many seconds of game time the action waits; 0 is the next frame.</param>
    public static void QueueOnMainThread(Action? action, float time = 0f)
    {
        if (action is null)
            return;
        double due = Time.time + time;
        MainThread.Post(time == 0f ? action : () => Current!.StartRoutine(RunAt(due, action)));
    }

    static IEnumerator RunAt(double due, Action action)
    {
        while (Time.time < due)
            yield return null;
        action();
    }

    /// <summary>Runs the action on another thread. While too many run there, the caller waits. A fault in it is nobody's.</summary>
    public static void RunAsync(Action action)
    {
        free.Wait();
        ThreadPool.QueueUserWorkItem(_ =>
        {
            try
            {
                action();
            }
            catch (Exception fault)
            {
                LogUtils.D(fault.ToString());
            }
            finally
            {
                free.Release();
            }
        });
    }
}

/// <summary>Runs an action on the main thread: at once for who is there already.</summary>
public static class TaskDispatch
{
    public static void RunOnMainThread(Action action)
    {
        if (MainThread.IsCurrent)
            action();
        else
            MainThread.Post(action);
    }
}

using System.Collections;
using Engine;

namespace UNBridgeLib;

/// <summary>Runs actions on the main thread, in the next frame or later, and on other threads.</summary>
/// <remarks>The public methods are part of the published interface. Keep them, even if they have no caller.</remarks>
public sealed class Loom : Component
{
    /// <summary>The maximum number of actions that <see cref="RunAsync"/> runs concurrently.</summary>
    public const int maxThreads = 8;

    static readonly SemaphoreSlim threadSlots = new(maxThreads);
    static Loom? current;

    /// <summary>Creates the object that runs delayed actions. It persists when scenes change.</summary>
    public static void Initialize()
    {
        if (current.Exists())
            return;
        var holder = new SceneObject("Loom");
        DontDestroyOnLoad(holder);
        current = holder.AddComponent<Loom>();
    }

    public static Loom? Current
    {
        get
        {
            Initialize();
            return current;
        }
    }

    /// <summary>
    /// Queues an action for the main thread. Can be called from any thread. Actions run in order; an exception in one action is
    /// logged and does not affect the others.
    /// </summary>
    /// <param name="time">The delay in seconds of game time; 0 means the next frame.</param>
    public static void QueueOnMainThread(Action? action, float time = 0f)
    {
        if (action is null)
            return;
        double dueTime = Time.time + time;
        MainThread.Post(time == 0f ? action : () => Current!.StartRoutine(RunDelayed(dueTime, action)));
    }

    static IEnumerator RunDelayed(double dueTime, Action action)
    {
        while (Time.time < dueTime)
            yield return null;
        action();
    }

    /// <summary>
    /// Runs an action on another thread. If the maximum number of actions is already running, the caller waits. Exceptions are
    /// only written to the debug log.
    /// </summary>
    public static void RunAsync(Action action)
    {
        threadSlots.Wait();
        ThreadPool.QueueUserWorkItem(_ =>
        {
            try
            {
                action();
            }
            catch (Exception exception)
            {
                LogUtils.D(exception.ToString());
            }
            finally
            {
                threadSlots.Release();
            }
        });
    }
}

/// <summary>Runs an action on the main thread: immediately if the caller is on the main thread, otherwise later.</summary>
/// <remarks>The public methods are part of the published interface. Keep them, even if they have no caller.</remarks>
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

using System.Collections.Concurrent;
using System.Runtime.ExceptionServices;
using Engine.Events;

namespace Engine;

/// <summary>
/// The one thread on which scripts, game and drawing run, and the queue through which other threads hand it work. What
/// is posted runs in order, once a frame; awaits that start on the main thread resume there the same way.
/// </summary>
public static class MainThread
{
    static readonly ConcurrentQueue<Action> posted = new();
    static int id;

    public static bool IsCurrent => Environment.CurrentManagedThreadId == id;

    /// <summary>Makes the calling thread the main thread.</summary>
    public static void Claim()
    {
        id = Environment.CurrentManagedThreadId;
        SynchronizationContext.SetSynchronizationContext(new Context());
    }

    /// <summary>Runs the action on the main thread with the next frame, after all that was posted before it.</summary>
    public static void Post(Action action) => posted.Enqueue(action);

    /// <summary>Throws when the caller is on another thread.</summary>
    public static void Check()
    {
        if (!IsCurrent)
            throw new InvalidOperationException("only the main thread may do this; use MainThread.Post");
    }

    /// <summary>Runs what has been posted up to now; what it posts in turn waits for the next frame.</summary>
    internal static void RunPosted()
    {
        for (int left = posted.Count; left > 0 && posted.TryDequeue(out var action); left--)
            Listeners.Call(action);
    }

    sealed class Context : SynchronizationContext
    {
        public override void Post(SendOrPostCallback d, object? state) => MainThread.Post(() => d(state));

        public override void Send(SendOrPostCallback d, object? state)
        {
            if (IsCurrent)
            {
                d(state);
                return;
            }
            using var done = new ManualResetEventSlim();
            ExceptionDispatchInfo? fault = null;
            MainThread.Post(() =>
            {
                try
                {
                    d(state);
                }
                catch (Exception e)
                {
                    fault = ExceptionDispatchInfo.Capture(e);
                }
                finally
                {
                    done.Set();
                }
            });
            done.Wait();
            fault?.Throw();
        }

        public override SynchronizationContext CreateCopy() => this;
    }
}

using System.Collections.Concurrent;
using System.Runtime.ExceptionServices;
using Engine.Events;

namespace Engine;

/// <summary>
/// The thread on which scripts, game logic and drawing run, and the queue for work from other threads. Posted actions run in
/// their order, once per frame. An await on the main thread also resumes there through the queue.
/// </summary>
public static class MainThread
{
    static readonly ConcurrentQueue<Action> postedActions = new();
    static int threadId;

    public static bool IsCurrent => Environment.CurrentManagedThreadId == threadId;

    /// <summary>Makes the calling thread the main thread.</summary>
    public static void Claim()
    {
        threadId = Environment.CurrentManagedThreadId;
        SynchronizationContext.SetSynchronizationContext(new Context());
    }

    /// <summary>
    /// Runs the action on the main thread at the start of the next frame, after all actions that were posted before it.
    /// </summary>
    public static void Post(Action action) => postedActions.Enqueue(action);

    /// <summary>Throws an exception if the caller is not on the main thread.</summary>
    public static void Check()
    {
        if (!IsCurrent)
            throw new InvalidOperationException("This is only possible on the main thread. Use MainThread.Post.");
    }

    /// <summary>Runs the actions that have been posted so far. Actions that they post run in the next frame.</summary>
    internal static void RunPosted()
    {
        for (int remaining = postedActions.Count; remaining > 0 && postedActions.TryDequeue(out var action); remaining--)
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
            using var completionEvent = new ManualResetEventSlim();
            ExceptionDispatchInfo? exception = null;
            MainThread.Post(() =>
            {
                try
                {
                    d(state);
                }
                catch (Exception e)
                {
                    exception = ExceptionDispatchInfo.Capture(e);
                }
                finally
                {
                    completionEvent.Set();
                }
            });
            completionEvent.Wait();
            exception?.Throw();
        }

        public override SynchronizationContext CreateCopy() => this;
    }
}

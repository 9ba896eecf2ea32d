using System.Collections.Concurrent;
using Engine.Platform;

namespace Engine.Rendering;

/// <summary>Threads with their own OpenGL contexts, on which the driver compiles shaders in the background.</summary>
static class CompilerThreads
{
    static readonly List<(Thread Thread, SharedContext Context)> threads = [];
    static BlockingCollection<Action>? waiting;
    static int unfinished;
    static volatile bool isEnding;

    /// <summary>Gets whether any work is running or queued.</summary>
    public static bool IsBusy => Volatile.Read(ref unfinished) > 0;

    /// <summary>Runs work on a compiler thread. Returns null if the driver does not support additional contexts.</summary>
    public static Task<T>? Run<T>(Func<T> work)
    {
        waiting ??= Start();
        if (threads.Count == 0)
            return null;
        var result = new TaskCompletionSource<T>();
        Interlocked.Increment(ref unfinished);
        waiting.Add(() =>
        {
            try
            {
                if (isEnding)
                    result.SetCanceled();
                else
                    result.SetResult(work());
            }
            catch (Exception e)
            {
                result.SetException(e);
            }
            Interlocked.Decrement(ref unfinished);
        });
        return result.Task;
    }

    public static Task? Run(Action work) =>
        Run(() =>
        {
            work();
            return true;
        });

    /// <summary>Waits for running work, cancels queued work and stops the threads.</summary>
    public static void End()
    {
        isEnding = true;
        waiting?.CompleteAdding();
        foreach (var (thread, context) in threads)
        {
            thread.Join();
            context.Dispose();
        }
        threads.Clear();
        waiting = null;
        isEnding = false;
    }

    static BlockingCollection<Action> Start()
    {
        var queue = new BlockingCollection<Action>();
        int count = Math.Clamp(Environment.ProcessorCount / 2, 1, 4);
        try
        {
            while (threads.Count < count)
            {
                SharedContext context = Device.ShareContext();
                var thread = new Thread(() => Work(context, queue)) { Name = "Shaders", IsBackground = true };
                threads.Add((thread, context));
                thread.Start();
            }
        }
        catch (InvalidOperationException e)
        {
            Debug.LogWarning($"Only {threads.Count} threads compile shaders in the background: {e.Message}");
        }
        return queue;
    }

    static void Work(SharedContext context, BlockingCollection<Action> queue)
    {
        context.MakeCurrent();
        StateCache.Begin();
        foreach (Action work in queue.GetConsumingEnumerable())
            work();
        context.Release();
    }
}

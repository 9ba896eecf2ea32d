/*
 * Passes delegates from Run through one blocking queue to at most four background threads, each
 * with its own shared context, and reports each outcome through a task. The first Run starts the
 * threads. Stop empties the queue, joins them and resets the state, so that a later Run starts new
 * ones.
 */
using System.Collections.Concurrent;
using Engine.Platform;

namespace Engine.Rendering;

/// <summary>Threads with their own OpenGL contexts, on which the driver compiles shaders in the background.</summary>
static class CompilerThreads
{
    static readonly List<(Thread Thread, SharedContext Context)> threads = [];
    static BlockingCollection<Action>? workQueue;
    static int pendingCount;
    static volatile bool isStopping;

    /// <summary>Gets whether any work is running or queued.</summary>
    public static bool IsBusy => Volatile.Read(ref pendingCount) > 0;

    /// <summary>Runs work on a compiler thread. Returns null if the driver does not support additional contexts.</summary>
    public static Task<T>? Run<T>(Func<T> work)
    {
        workQueue ??= Start();
        // The queue stays assigned even if no context could be created, so later calls return null
        // without another attempt until Stop clears it.
        if (threads.Count == 0)
            return null;
        var result = new TaskCompletionSource<T>();
        Interlocked.Increment(ref pendingCount);
        workQueue.Add(() =>
        {
            try
            {
                // Work that is still queued during Stop also gets here, so its task ends as
                // canceled instead of never completing.
                if (isStopping)
                    result.SetCanceled();
                else
                    result.SetResult(work());
            }
            catch (Exception e)
            {
                result.SetException(e);
            }
            Interlocked.Decrement(ref pendingCount);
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
    public static void Stop()
    {
        isStopping = true;
        workQueue?.CompleteAdding();
        foreach (var (thread, context) in threads)
        {
            thread.Join();
            context.Dispose();
        }
        threads.Clear();
        workQueue = null;
        // Reset only after the joins, because a thread that is still emptying the queue would
        // otherwise run the work.
        isStopping = false;
    }

    static BlockingCollection<Action> Start()
    {
        var queue = new BlockingCollection<Action>();
        // Half the processors, limited to 1 to 4: 1 processor gives 1 thread, 6 give 3 and 16 give
        // 4.
        int count = Math.Clamp(Environment.ProcessorCount / 2, 1, 4);
        try
        {
            while (threads.Count < count)
            {
                SharedContext context = Device.ShareContext();
                var thread = new Thread(() => ProcessQueue(context, queue)) { Name = "Shaders", IsBackground = true };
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

    static void ProcessQueue(SharedContext context, BlockingCollection<Action> queue)
    {
        context.MakeCurrent();
        StateCache.SetDefaultState();
        // Blocks while the queue is empty, and ends when CompleteAdding was called and no work is
        // left.
        foreach (Action work in queue.GetConsumingEnumerable())
            work();
        context.Release();
    }
}

using System.Collections.Concurrent;
using Debug = Engine.Debug;

namespace Kaldor;

/// <summary>
/// What downloads have to say to scripts. They say it on threads of their own; it is heard on the main thread, in its order, with
/// each frame or when a script that blocks asks for it.
/// </summary>
static class Reports
{
    static readonly ConcurrentQueue<Action> waiting = new();

    public static void Add(Action report) => waiting.Enqueue(report);

    /// <summary>Runs what has been reported up to now. A report that leads here again goes on with the others.</summary>
    public static void Run()
    {
        for (int left = waiting.Count; left > 0 && waiting.TryDequeue(out var report); left--)
        {
            try
            {
                report();
            }
            catch (Exception e)
            {
                Debug.LogException(e);
            }
        }
    }
}

using Engine.Events;

namespace Engine.Playables;

/// <summary>The graphs that play, in the order in which they began. They move on before the figures take up their poses.</summary>
static class Graphs
{
    static readonly List<PlayableGraph> running = [];
    static readonly List<PlayableGraph> walked = [];

    static Graphs()
    {
        Frame.Animation.Add(() => ForAll(static graph => graph.Run()), -1);
        Frame.Animation.Add(() => ForAll(static graph => graph.Finish()), 1);
    }

    public static void Add(PlayableGraph graph) => running.Add(graph);

    public static void Remove(PlayableGraph graph) => running.Remove(graph);

    /// <summary>Those that begin meanwhile have their turn in the next frame.</summary>
    static void ForAll(Action<PlayableGraph> call)
    {
        walked.Clear();
        walked.AddRange(running);
        foreach (PlayableGraph graph in walked)
        {
            if (graph.isPlaying)
                Listeners.Call(call, graph);
        }
    }
}

using Engine.Events;

namespace Engine.Playables;

/// <summary>
/// Updates the playing graphs in the order in which they were started. Their behaviours run before the animators set the poses,
/// and their events are dispatched afterwards.
/// </summary>
static class GraphUpdater
{
    static readonly List<PlayableGraph> graphs = [];
    static readonly List<PlayableGraph> snapshot = [];

    static GraphUpdater()
    {
        Frame.Animation.Add(() => ForEach(static graph => graph.Run()), -1);
        Frame.Animation.Add(() => ForEach(static graph => graph.Finish()), 1);
    }

    public static void Add(PlayableGraph graph) => graphs.Add(graph);

    public static void Remove(PlayableGraph graph) => graphs.Remove(graph);

    /// <summary>Calls a method for each playing graph. Graphs that are started during the loop are not included.</summary>
    static void ForEach(Action<PlayableGraph> call)
    {
        snapshot.Clear();
        snapshot.AddRange(graphs);
        foreach (PlayableGraph graph in snapshot)
        {
            if (graph.isPlaying)
                Listeners.Call(call, graph);
        }
    }
}

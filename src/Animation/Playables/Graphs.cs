using Engine.Events;

namespace Engine.Playables;

/// <summary>Updates the playing graphs in the order in which they were started, before the animators set the poses.</summary>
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

    /// <summary>
    /// Calls a method for each playing graph. Graphs that are started during the loop are first called in the next frame.
    /// </summary>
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

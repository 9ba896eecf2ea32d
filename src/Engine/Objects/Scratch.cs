namespace Engine;

/// <summary>
/// A pool of lists for temporary use on the main thread. It prevents memory allocations in calls that run every frame. Nested
/// calls get separate lists.
/// </summary>
static class Scratch<T>
{
    static readonly Stack<List<T>> free = new();

    internal static List<T> Rent() => free.TryPop(out var list) ? list : [];

    internal static void Return(List<T> list)
    {
        list.Clear();
        free.Push(list);
    }
}

namespace Engine;

/// <summary>
/// A pool of lists for temporary use on the main thread. It prevents memory allocations in calls that run every frame. Nested
/// calls get separate lists.
/// </summary>
static class ListPool<T>
{
    static readonly Stack<List<T>> lists = new();

    internal static List<T> Rent() => lists.TryPop(out var list) ? list : [];

    internal static void Return(List<T> list)
    {
        list.Clear();
        lists.Push(list);
    }
}

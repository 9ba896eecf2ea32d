namespace Engine;

/// <summary>
/// Lists for passing use on the main thread, so that calls that run every frame allocate nothing. Callbacks may ask for
/// further ones meanwhile.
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

using System.Collections.Concurrent;
using System.Reflection;

namespace Engine.Events;

/// <summary>
/// Cuts a destroyed object off from everybody who listens to it. A script that holds the object and is held by a listener
/// could otherwise never be freed.
/// </summary>
static class Listeners
{
    static readonly ConcurrentDictionary<Type, (nint[] Delegates, nint[] Events)> known = new();

    internal static void DropAll(Object o)
    {
        var (delegates, events) = known.GetOrAdd(
            o.GetType(),
            static type => (Fields<Delegate>(type), Fields<EngineEventBase>(type))
        );
        if (delegates.Length == 0 && events.Length == 0)
            return;
        ref byte start = ref FieldOffsets.Start(o);
        foreach (nint offset in delegates)
            FieldOffsets.At<Delegate?>(ref start, offset) = null;
        foreach (nint offset in events)
            FieldOffsets.At<EngineEventBase?>(ref start, offset)?.RemoveAllListeners();
    }

    static nint[] Fields<T>(Type type)
    {
        const BindingFlags Own = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;
        var found = new List<FieldInfo>();
        for (var level = type; level is not null; level = level.BaseType)
            found.AddRange(level.GetFields(Own).Where(field => field.FieldType.IsAssignableTo(typeof(T))));
        return found.Count == 0 ? [] : FieldOffsets.Of(type, found);
    }
}

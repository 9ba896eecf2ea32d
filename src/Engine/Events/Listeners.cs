using System.Collections.Concurrent;
using System.Reflection;

namespace Engine.Events;

/// <summary>
/// Calls those who listen to something, each of them whatever the others do: a fault is logged with the object that it is
/// about, and the next one has its turn. They may add and remove listeners and destroy anything meanwhile; the call goes to
/// those who were there when it began.
/// </summary>
public static class Listeners
{
    static readonly ConcurrentDictionary<Type, (nint[] Delegates, nint[] Events)> known = new();

    public static void Call(Action? listeners) => Call(listeners, 0, static (listener, _) => listener());

    public static void Call<T>(Action<T>? listeners, T value) =>
        Call(listeners, value, static (listener, value) => listener(value));

    public static void Call<T1, T2>(Action<T1, T2>? listeners, T1 first, T2 second) =>
        Call(listeners, (first, second), static (listener, values) => listener(values.first, values.second));

    /// <summary>For listeners of any other kind: <paramref name="call"/> hands one of them what there is to say.</summary>
    public static void Call<TListener, TValue>(TListener? listeners, TValue value, Action<TListener, TValue> call)
        where TListener : Delegate
    {
        foreach (TListener listener in Delegate.EnumerateInvocationList(listeners))
        {
            try
            {
                call(listener, value);
            }
            catch (Exception e)
            {
                Debug.LogException(e, listener.Target as Object);
            }
        }
    }

    /// <summary>
    /// Cuts a destroyed object off from everybody who listens to it. A script that holds the object and is held by a listener
    /// could otherwise never be freed.
    /// </summary>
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
        return found.Count == 0 ? [] : FieldOffsets.Of(found);
    }
}

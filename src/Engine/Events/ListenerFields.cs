using System.Collections;
using System.Collections.Concurrent;
using System.Reflection;

namespace Engine.Events;

/// <summary>
/// The offsets of the fields in which the objects of a type store listeners and script values, for use with
/// <see cref="FieldOffsets"/>.
/// </summary>
public sealed class ListenerFields
{
    static readonly ConcurrentDictionary<Type, ListenerFields> cache = new();

    ListenerFields(Type type)
    {
        FieldInfo[] fields = [.. GetFields(type)];
        SingleListeners = GetOffsets(field => IsListener(field.FieldType));
        Events = GetOffsets(field => IsEvent(field.FieldType));
        Collections = GetOffsets(field => IsCollection(field.FieldType) && CanContainListeners(field.FieldType, []));

        nint[] GetOffsets(Func<FieldInfo, bool> predicate) => FieldOffsets.GetOffsets([.. fields.Where(predicate)]);
    }

    /// <summary>
    /// Gets the offsets of the fields that can contain a delegate or a script handle. This includes fields of type
    /// <see cref="object"/>.
    /// </summary>
    public nint[] SingleListeners { get; }

    internal nint[] Events { get; }

    /// <summary>
    /// Gets the offsets of the fields that contain collections of listeners or of objects that have listeners.
    /// </summary>
    internal nint[] Collections { get; }

    public static ListenerFields Get(object o) => cache.GetOrAdd(o.GetType(), static type => new(type));

    static IEnumerable<FieldInfo> GetFields(Type type)
    {
        const BindingFlags DeclaredMembers =
            BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;
        for (Type? current = type; current is not null; current = current.BaseType)
            foreach (FieldInfo field in current.GetFields(DeclaredMembers))
                yield return field;
    }

    static bool IsListener(Type type) =>
        type == typeof(object) || type.IsAssignableTo(typeof(Delegate)) || type.IsAssignableTo(typeof(IScriptHandle));

    static bool IsEvent(Type type) => type.IsAssignableTo(typeof(EngineEventBase));

    static bool IsCollection(Type type) =>
        type is { IsGenericType: true, IsClass: true, Namespace: "System.Collections.Generic" }
        && type.IsAssignableTo(typeof(IEnumerable));

    /// <summary>
    /// Returns whether a value of the type can contain listeners. Engine objects are excluded, because they remove their own
    /// listeners.
    /// </summary>
    static bool CanContainListeners(Type type, HashSet<Type> visitedTypes)
    {
        if (IsListener(type) || IsEvent(type))
            return true;
        if (type.IsPrimitive || type.IsAssignableTo(typeof(Object)) || !visitedTypes.Add(type))
            return false;
        if (IsCollection(type))
            return type.GetGenericArguments().Any(element => CanContainListeners(element, visitedTypes));
        return type.Namespace?.StartsWith("System", StringComparison.Ordinal) != true
            && GetFields(type).Any(field => CanContainListeners(field.FieldType, visitedTypes));
    }
}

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
    static readonly ConcurrentDictionary<Type, ListenerFields> known = new();

    ListenerFields(Type type)
    {
        FieldInfo[] all = [.. FieldsOf(type)];
        Single = Places(field => IsListener(field.FieldType));
        Events = Places(field => IsEvent(field.FieldType));
        Collections = Places(field => IsCollection(field.FieldType) && LeadsToListeners(field.FieldType, []));

        nint[] Places(Func<FieldInfo, bool> isMeant) => FieldOffsets.Of([.. all.Where(isMeant)]);
    }

    /// <summary>
    /// Gets the fields that contain a delegate or a script handle, or that can contain any object and thus also these.
    /// </summary>
    public nint[] Single { get; }

    internal nint[] Events { get; }

    /// <summary>Gets the fields that contain collections of listeners or of objects that have listeners.</summary>
    internal nint[] Collections { get; }

    public static ListenerFields Of(object o) => known.GetOrAdd(o.GetType(), static type => new(type));

    static IEnumerable<FieldInfo> FieldsOf(Type type)
    {
        const BindingFlags Own = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;
        for (Type? level = type; level is not null; level = level.BaseType)
            foreach (FieldInfo field in level.GetFields(Own))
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
    static bool LeadsToListeners(Type type, HashSet<Type> seen)
    {
        if (IsListener(type) || IsEvent(type))
            return true;
        if (type.IsPrimitive || type.IsAssignableTo(typeof(Object)) || !seen.Add(type))
            return false;
        if (IsCollection(type))
            return type.GetGenericArguments().Any(item => LeadsToListeners(item, seen));
        return type.Namespace?.StartsWith("System", StringComparison.Ordinal) != true
            && FieldsOf(type).Any(field => LeadsToListeners(field.FieldType, seen));
    }
}

using System.Collections;
using System.Collections.Concurrent;
using System.Reflection;

namespace Engine.Events;

/// <summary>Where the objects of a type keep their listeners and what scripts have given them, for <see cref="FieldOffsets"/>.</summary>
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

    /// <summary>Delegates, handles on what belongs to scripts, and fields for any value, which may be one of these.</summary>
    public nint[] Single { get; }

    internal nint[] Events { get; }

    /// <summary>Lists, dictionaries and the like with listeners, or with something that has listeners.</summary>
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

    /// <summary>Engine objects have listeners of their own, which they drop themselves.</summary>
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

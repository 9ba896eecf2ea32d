/*
 * Reads and writes a component member as floats or an object reference, so that clips can animate
 * members of types unknown to the animation code. `Find` resolves the owner and looks the member
 * up in a cache, which calls `Create` on a miss. `Create` uses reflection to turn property
 * accessors, or a `FieldAccessor`, into typed delegates and wraps them in a `ValueAccess` or
 * `ReferenceAccess`. Later reads and writes only go through these delegates. An instance stores no
 * owner, so objects of the same type share it, and callers pass the owner and a buffer of `Count`
 * floats each time.
 */
using System.Collections.Concurrent;
using System.Reflection;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Engine.Animation;

/// <summary>
/// Reads and writes a member of a component type as numbers or as a reference. Properties are accessed by their accessors, fields
/// by their offset. There is one instance per member.
/// </summary>
abstract class MemberAccess
{
    /// <summary>
    /// `DeclaredOnly` limits each lookup to one type. `Create` climbs the base types itself, which
    /// also reaches private members of base classes.
    /// </summary>
    const BindingFlags DeclaredMembers =
        BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;

    /// <summary>
    /// The key is the runtime type and the name before the dot. Failed lookups are cached as null.
    /// `AnimatedMember.Matches` compares instances by identity, so callers must get the stored one
    /// even if two threads create it at once.
    /// </summary>
    static readonly ConcurrentDictionary<(Type, string), MemberAccess?> cache = new();

    protected MemberAccess(string[] valueNames) => ValueNames = valueNames;

    /// <summary>Gets the number of values that the member consists of.</summary>
    public int Count => Math.Max(ValueNames.Length, 1);

    /// <summary>Gets the names of the values. Empty if the member is a single value.</summary>
    protected string[] ValueNames { get; }

    /// <summary>Gets whether the member only has discrete values, like an integer, a bool or an enum.</summary>
    public virtual bool IsStepped => false;

    /// <summary>Reads the member. Numbers are written to the span, and a reference is returned.</summary>
    public abstract Object? Read(Object owner, Span<float> numbers);

    /// <summary>
    /// Each subclass uses only one of the two inputs: `ValueAccess` ignores the reference, and
    /// `ReferenceAccess` ignores the numbers.
    /// </summary>
    public abstract void Write(Object owner, ReadOnlySpan<float> numbers, Object? reference);

    /// <summary>
    /// Finds the member that a clip animates. Returns null if it does not exist. <paramref name="owner"/> is replaced with the
    /// component, and <paramref name="valueIndex"/> is the index of the animated number.
    /// </summary>
    public static MemberAccess? Find(ref Object owner, AnimatedValue value, out int valueIndex)
    {
        valueIndex = 0;
        // An empty component name means the owner itself. Otherwise the owner must be a
        // `SceneObject`, or the cast throws.
        if (value.component != "" && FindComponent((SceneObject)owner, value.component) is { } component)
            owner = component;
        else if (value.component != "")
            return null;
        // With fields x, y and z, "scale.y" splits into "scale" and "y", which gives index 1. Only
        // the first dot splits.
        string[] names = value.property.Split('.', 2);
        if (cache.GetOrAdd((owner.GetType(), names[0]), static key => Create(key.Item1, key.Item2)) is not { } access)
            return null;
        if (names.Length > 1)
            valueIndex = Array.IndexOf(access.ValueNames, names[1]);
        // Rejects an unknown part, a part of a single value (its `ValueNames` is empty), and a
        // member of several numbers named without a part.
        return valueIndex < 0 || names.Length == 1 && access.Count > 1 ? null : access;
    }

    /// <summary>
    /// Base class names match too, so a clip can name a base type of the component. The first
    /// matching component wins.
    /// </summary>
    static Component? FindComponent(SceneObject o, string typeName)
    {
        foreach (Component component in o.GetComponents<Component>())
            for (Type type = component.GetType(); type != typeof(Component); type = type.BaseType!)
                if (type.FullName == typeName)
                    return component;
        return null;
    }

    static MemberAccess? Create(Type owner, string name)
    {
        if (owner == typeof(SceneObject) && name == "active")
            return new ValueAccess<SceneObject, bool>(o => o.activeSelf, (o, active) => o.SetActive(active));
        if (owner.IsAssignableTo(typeof(Transform)))
            // Use the names from stored files, which only contain local values.
            name = name switch
            {
                "position" => nameof(Transform.localPosition),
                "rotation" => nameof(Transform.localRotation),
                "scale" => nameof(Transform.localScale),
                "eulerAngles" => nameof(Transform.localEulerAngles),
                _ => name,
            };
        // Starts at the most derived type, so a redeclared member hides the one in a base class.
        for (var type = owner; type is not null; type = type.BaseType)
        {
            // A property that lacks a getter or setter is passed over, and the search continues
            // with a field of that name and then the base type.
            if (
                type.GetProperty(name, DeclaredMembers) is { CanRead: true, SetMethod: { } setter } property
                && property.GetIndexParameters() is []
            )
                return Create(type, property.PropertyType, property.GetMethod!, setter, null);
            if (type.GetField(name, DeclaredMembers) is { IsInitOnly: false } field)
            {
                Type accessorType = typeof(FieldAccessor<,>).MakeGenericType(type, field.FieldType);
                object accessor = Activator.CreateInstance(accessorType, FieldOffsets.GetOffsets([field])[0])!;
                // The delegates are bound to the accessor object. For properties the target is
                // null instead, which makes the owner the delegate's first argument.
                return Create(type, field.FieldType, accessorType.GetMethod("Read")!, accessorType.GetMethod("Write")!, accessor);
            }
        }
        return null;
    }

    static MemberAccess? Create(Type owner, Type valueType, MethodInfo getter, MethodInfo setter, object? target)
    {
        // Other types, such as strings or structs with a non-float field, cannot be animated and
        // give null.
        Type? accessType =
            valueType.IsAssignableTo(typeof(Object)) ? typeof(ReferenceAccess<,>)
            : valueType.IsPrimitive || valueType.IsEnum || ConsistsOfFloats(valueType) ? typeof(ValueAccess<,>)
            : null;
        return accessType is null
            ? null
            : (MemberAccess)
                Activator.CreateInstance(
                    accessType.MakeGenericType(owner, valueType),
                    getter.CreateDelegate(typeof(Func<,>).MakeGenericType(owner, valueType), target),
                    setter.CreateDelegate(typeof(Action<,>).MakeGenericType(owner, valueType), target)
                )!;
    }

    /// <summary>
    /// `ValueAccess` reinterprets such a struct as a run of floats, so one field of another type,
    /// even a nested struct of floats, rules it out.
    /// </summary>
    static bool ConsistsOfFloats(Type type) =>
        type.IsValueType
        && type.GetFields(DeclaredMembers) is { Length: > 0 } fields
        && Array.TrueForAll(fields, f => f.FieldType == typeof(float));
}

sealed class FieldAccessor<TOwner, T>(nint offset)
    where TOwner : Object
{
    public T Read(TOwner owner) => FieldOffsets.GetField<T>(ref FieldOffsets.Start(owner), offset);

    public void Write(TOwner owner, T value) => FieldOffsets.GetField<T>(ref FieldOffsets.Start(owner), offset) = value;
}

/// <summary>Accesses a number, a bool, an enum or a struct of floats.</summary>
sealed class ValueAccess<TOwner, T>(Func<TOwner, T> read, Action<TOwner, T> write) : MemberAccess(GetValueNames(typeof(T)))
    where TOwner : Object
    where T : unmanaged
{
    public override bool IsStepped => ValueNames.Length == 0 && typeof(T) != typeof(float) && typeof(T) != typeof(double);

    public override Object? Read(Object owner, Span<float> numbers)
    {
        T value = read((TOwner)owner);
        if (ValueNames.Length > 0)
            MemoryMarshal.Cast<T, float>(new ReadOnlySpan<T>(in value)).CopyTo(numbers);
        else
            numbers[0] = ToNumber(value);
        return null;
    }

    public override void Write(Object owner, ReadOnlySpan<float> numbers, Object? reference) =>
        write((TOwner)owner, ValueNames.Length > 0 ? MemoryMarshal.Cast<float, T>(numbers)[0] : FromNumber(numbers[0]));

    /// <summary>
    /// Reflection does not guarantee a field order. Sorting by token gives declaration order, which
    /// must match the memory order because the index of a name is used as the index of its float.
    /// </summary>
    static string[] GetValueNames(Type type) =>
        type.IsPrimitive || type.IsEnum
            ? []
            :
            [
                .. type.GetFields(BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic)
                    .OrderBy(f => f.MetadataToken)
                    .Select(f => f.Name),
            ];

    /// <summary>
    /// Integers and enums are reinterpreted by size, regardless of their sign: an sbyte of -1 reads
    /// as 255, and `FromNumber` turns 255 back into -1. Integers beyond 16777216 can lose precision
    /// as floats.
    /// </summary>
    static float ToNumber(T value)
    {
        if (typeof(T) == typeof(float))
            return Unsafe.BitCast<T, float>(value);
        if (typeof(T) == typeof(double))
            return (float)Unsafe.BitCast<T, double>(value);
        return Unsafe.SizeOf<T>() switch
        {
            1 => Unsafe.BitCast<T, byte>(value),
            2 => Unsafe.BitCast<T, short>(value),
            4 => Unsafe.BitCast<T, int>(value),
            _ => Unsafe.BitCast<T, long>(value),
        };
    }

    static T FromNumber(float number)
    {
        if (typeof(T) == typeof(float))
            return Unsafe.BitCast<float, T>(number);
        if (typeof(T) == typeof(double))
            return Unsafe.BitCast<double, T>(number);
        if (typeof(T) == typeof(bool))
            return Unsafe.BitCast<bool, T>(number >= 0.5f);
        // Blended numbers can be fractional. Halves round to the even neighbour, so 2.5 gives 2
        // and 3.5 gives 4.
        double rounded = Math.Round(number);
        return Unsafe.SizeOf<T>() switch
        {
            1 => Unsafe.BitCast<byte, T>((byte)(long)rounded),
            2 => Unsafe.BitCast<short, T>((short)(long)rounded),
            4 => Unsafe.BitCast<int, T>((int)(long)rounded),
            _ => Unsafe.BitCast<long, T>((long)rounded),
        };
    }
}

sealed class ReferenceAccess<TOwner, T>(Func<TOwner, T?> read, Action<TOwner, T?> write) : MemberAccess([])
    where TOwner : Object
    where T : Object
{
    /// <summary>
    /// Leaves the numbers untouched, so the caller's buffer keeps its content and only the returned
    /// reference shows the state.
    /// </summary>
    public override Object? Read(Object owner, Span<float> numbers) => read((TOwner)owner);

    /// <summary>
    /// A reference of another type is written as null instead of throwing.
    /// </summary>
    public override void Write(Object owner, ReadOnlySpan<float> numbers, Object? reference) =>
        write((TOwner)owner, reference as T);
}

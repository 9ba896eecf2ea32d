using System.Collections.Concurrent;
using System.Reflection;
using System.Text.Json;

namespace Engine;

/// <summary>
/// Defines how values of a type are stored in JSON. Each type has a single format object, which is created on first use.
/// </summary>
public abstract class ValueFormat
{
    static readonly ConcurrentDictionary<Type, ValueFormat?> formats = new(BasicFormats.All);

    /// <summary>Returns the format of a type, or null if its values cannot be stored.</summary>
    public static ValueFormat? Get(Type type) => formats.GetOrAdd(type, Create);

    /// <summary>Returns the format of a field with the given type, or null if its values cannot be stored.</summary>
    internal static ValueFormat? GetForField(Type type) =>
        type.IsEnum && type.GetEnumUnderlyingType() == typeof(int) ? new EnumNumberFormat(type) : Get(type);

    public static ValueFormat<T> Get<T>() => (ValueFormat<T>)Get(typeof(T))!;

    /// <summary>
    /// Gets whether values can be stored. A generic format may support a type, but not the type of its elements.
    /// </summary>
    protected virtual bool CanStore => true;

    /// <summary>Creates the description of a field with this format at an offset in its object.</summary>
    internal abstract StoredField CreateField(string name, nint offset);

    static ValueFormat? Create(Type type)
    {
        if (type.IsEnum)
            return Create(typeof(EnumFormat<>), type);
        if (type.IsAssignableTo(typeof(Object)))
            return Create(typeof(ReferenceFormat<>), type);
        if (type.GetCustomAttribute<StoredAsAttribute>() is { Format: var customFormat })
            return Create(customFormat, type) is { CanStore: true } formatType ? formatType : null;
        if (type.IsSZArray)
            return CreateCollectionFormat(typeof(ArrayFormat<>), type.GetElementType()!);
        if (type.IsGenericType && type.GetGenericTypeDefinition() == typeof(List<>))
            return CreateCollectionFormat(typeof(ListFormat<>), type.GenericTypeArguments[0]);
        if (type.IsGenericType && type.GetGenericTypeDefinition() == typeof(HashSet<>))
            return CreateCollectionFormat(typeof(SetFormat<>), type.GenericTypeArguments[0]);
        if (type.IsDefined(typeof(StoredAttribute), inherit: true))
            return Create(type.IsValueType ? typeof(StructFormat<>) : typeof(RecordFormat<>), type);
        return null;
    }

    static ValueFormat? CreateCollectionFormat(Type formatType, Type elementType) =>
        Get(elementType) is null ? null : Create(formatType, elementType);

    static ValueFormat Create(Type formatType, Type type) =>
        (ValueFormat)
            Activator.CreateInstance(
                formatType.IsGenericTypeDefinition ? formatType.MakeGenericType(type) : formatType,
                nonPublic: true
            )!;
}

/// <inheritdoc/>
public abstract class ValueFormat<T> : ValueFormat
{
    /// <summary>
    /// Reads a value. The existing value is only replaced if the JSON is valid. Otherwise, the method throws a
    /// <see cref="StoredFormatException"/> or an exception of the JSON reader.
    /// </summary>
    public abstract void Read(ref T value, JsonElement json, StoreReader reader);

    public abstract void Write(T value, StoreWriter writer);

    /// <summary>
    /// Writes a value. <paramref name="baseline"/> is the value that the field has before the file is loaded. Records only
    /// contain the fields that differ from it.
    /// </summary>
    public virtual void Write(T value, T baseline, StoreWriter writer) => Write(value, writer);

    /// <summary>Gets the value of a list element before it is read.</summary>
    internal virtual T Initial => default!;

    /// <summary>
    /// Copies a value to another object. Lists and records are copied, and references to copied objects are replaced with
    /// references to the copies.
    /// </summary>
    public virtual void Copy(T from, ref T to, CopyMap copies) => to = from;

    internal override StoredField CreateField(string name, nint offset) => new StoredField<T>(name, offset, this);
}

/// <summary>The exception that is thrown when stored JSON is valid but does not describe a value of the required type.</summary>
public sealed class StoredFormatException(string message) : Exception(message);

using System.Collections.Concurrent;
using System.Reflection;
using System.Text.Json;

namespace Engine;

/// <summary>How values of one type are stored. There is one format object for each type, made when it is first met.</summary>
public abstract class ValueFormat
{
    static readonly ConcurrentDictionary<Type, ValueFormat?> formats = new(BasicFormats.All);

    /// <summary>The format of a type; null when its values cannot be stored.</summary>
    public static ValueFormat? Of(Type type) => formats.GetOrAdd(type, Make);

    /// <summary>The same for a field of that type.</summary>
    internal static ValueFormat? OfField(Type type) =>
        type.IsEnum && type.GetEnumUnderlyingType() == typeof(int) ? new EnumNumberFormat(type) : Of(type);

    public static ValueFormat<T> Of<T>() => (ValueFormat<T>)Of(typeof(T))!;

    /// <summary>False when the format fits a type, but not the values that this one holds.</summary>
    protected virtual bool CanStore => true;

    /// <summary>The field of this format that lies at an offset in its object.</summary>
    internal abstract StoredField Field(string name, nint offset);

    static ValueFormat? Make(Type type)
    {
        if (type.IsEnum)
            return Make(typeof(EnumFormat<>), type);
        if (type.IsAssignableTo(typeof(Object)))
            return Make(typeof(ReferenceFormat<>), type);
        if (type.GetCustomAttribute<StoredAsAttribute>() is { Format: var own })
            return Make(own, type) is { CanStore: true } format ? format : null;
        if (type.IsSZArray)
            return ElementFormat(typeof(ArrayFormat<>), type.GetElementType()!);
        if (type.IsGenericType && type.GetGenericTypeDefinition() == typeof(List<>))
            return ElementFormat(typeof(ListFormat<>), type.GenericTypeArguments[0]);
        if (type.IsGenericType && type.GetGenericTypeDefinition() == typeof(HashSet<>))
            return ElementFormat(typeof(SetFormat<>), type.GenericTypeArguments[0]);
        if (type.IsDefined(typeof(StoredAttribute), inherit: true))
            return Make(type.IsValueType ? typeof(StructFormat<>) : typeof(RecordFormat<>), type);
        return null;
    }

    static ValueFormat? ElementFormat(Type format, Type element) => Of(element) is null ? null : Make(format, element);

    static ValueFormat Make(Type format, Type type) =>
        (ValueFormat)
            Activator.CreateInstance(format.IsGenericTypeDefinition ? format.MakeGenericType(type) : format, nonPublic: true)!;
}

/// <inheritdoc/>
public abstract class ValueFormat<T> : ValueFormat
{
    /// <summary>
    /// Reads a value over the one that is there, which stays when the text does not fit: then a
    /// <see cref="StoredFormException"/> or one of the JSON reader's says why.
    /// </summary>
    public abstract void Read(ref T value, JsonElement json, StoreReader reader);

    public abstract void Write(T value, StoreWriter writer);

    /// <summary>Writes a value that will be read over another one, so that records name only the fields that differ.</summary>
    public virtual void Write(T value, T over, StoreWriter writer) => Write(value, writer);

    /// <summary>What an element of a list is before it is read.</summary>
    internal virtual T Initial => default!;

    /// <summary>Copies a value into another object: lists and records are copied, references may lead to copies.</summary>
    public virtual void Copy(T from, ref T to, CopiedObjects copies) => to = from;

    internal override StoredField Field(string name, nint offset) => new StoredField<T>(name, offset, this);
}

/// <summary>A stored text that does not say what it should.</summary>
public sealed class StoredFormException(string message) : Exception(message);

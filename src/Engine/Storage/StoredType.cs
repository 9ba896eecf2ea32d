using System.Collections.Concurrent;
using System.Reflection;
using System.Runtime.CompilerServices;
using System.Text.Json;

namespace Engine;

/// <summary>
/// The stored fields of a type, determined once per type. The fields of base classes come first, each in declaration order.
/// Public fields are stored if their type supports it, other fields only with <see cref="StoredAttribute"/>.
/// </summary>
sealed class StoredType
{
    static readonly ConcurrentDictionary<Type, StoredType> cache = new();

    readonly Type type;
    readonly FieldInfo[] fieldInfos;
    readonly StoredField[] fields;
    readonly Lazy<object> defaultInstance;

    StoredType(Type type)
    {
        this.type = type;
        defaultInstance = new(() =>
        {
            object instance = Activator.CreateInstance(type)!;
            CallHook(instance, static hooks => hooks.BeforeStoring());
            return instance;
        });
        var storedFields = new List<(FieldInfo Field, string Name)>();
        for (
            var current = type;
            current is not null && current != typeof(object) && current != typeof(ValueType);
            current = current.BaseType
        )
            storedFields.InsertRange(0, GetStoredFields(current));
        fieldInfos = [.. storedFields.Select(f => f.Field)];
        var offsets = FieldOffsets.GetOffsets(fieldInfos);
        fields = [.. storedFields.Select((f, i) => ValueFormat.GetForField(f.Field.FieldType)!.CreateField(f.Name, offsets[i]))];
        if (fields.GroupBy(f => f.Name).FirstOrDefault(group => group.Count() > 1) is { } duplicate)
            throw new InvalidOperationException($"{type} has two stored fields named \"{duplicate.Key}\"");
    }

    internal static StoredType Get(Type type) => cache.GetOrAdd(type, static t => new(t));

    /// <summary>Sets the fields that the JSON contains. The others keep their values.</summary>
    internal void Read(object owner, JsonElement json, StoreReader reader)
    {
        CallHook(owner, static hooks => hooks.BeforeStoring());
        Read(ref FieldOffsets.Start(owner), json, reader);
        CallHook(owner, static hooks => hooks.AfterLoading());
    }

    internal void Read(ref byte owner, JsonElement json, StoreReader reader)
    {
        int expectedIndex = 0;
        foreach (JsonProperty property in json.EnumerateObject())
        {
            int index = IndexOf(property, expectedIndex);
            if (index < 0)
            {
                reader.ReportUnknownField(type, property.Name, fields.Select(f => f.Name));
                continue;
            }
            if (property.Value.ValueKind == JsonValueKind.Null && IsRequired(fieldInfos[index]))
                reader.Report($"{property.Name} cannot be null");
            else
                fields[index].Read(ref owner, property.Value, reader);
            expectedIndex = index + 1;
        }
    }

    /// <summary>
    /// Writes the fields whose values differ from the object's state before the file is loaded. By default, this is the state of
    /// a new object; for a record that its owner creates, <paramref name="baseline"/> is the record's initial value.
    /// </summary>
    internal void Write(object owner, StoreWriter writer, object? baseline = null)
    {
        CallHook(owner, static hooks => hooks.BeforeStoring());
        Write(ref FieldOffsets.Start(owner), ref FieldOffsets.Start(baseline ?? defaultInstance.Value), writer);
    }

    internal void Write(ref byte owner, ref byte baseline, StoreWriter writer)
    {
        writer.Json.WriteStartObject();
        foreach (StoredField field in fields)
            field.Write(ref owner, ref baseline, writer);
        writer.Json.WriteEndObject();
    }

    internal void Copy(object from, object to, CopyMap copies)
    {
        CallHook(from, static hooks => hooks.BeforeStoring());
        Copy(ref FieldOffsets.Start(from), ref FieldOffsets.Start(to), copies);
        CallHook(to, static hooks => hooks.AfterLoading());
    }

    internal void Copy(ref byte from, ref byte to, CopyMap copies)
    {
        foreach (StoredField field in fields)
            field.Copy(ref from, ref to, copies);
    }

    /// <summary>
    /// Returns whether the field must not be null. This applies to strings, lists and records that are not nullable, but not to
    /// references to engine objects, which can be missing at any time.
    /// </summary>
    static bool IsRequired(FieldInfo field) =>
        !field.FieldType.IsValueType
        && !field.FieldType.IsAssignableTo(typeof(Object))
        && new NullabilityInfoContext().Create(field).ReadState == NullabilityState.NotNull;

    static void CallHook(object owner, Action<IStoreHooks> hook)
    {
        if (owner is not IStoreHooks hooks)
            return;
        try
        {
            hook(hooks);
        }
        catch (Exception e)
        {
            Debug.LogException(e, owner as Object);
        }
    }

    /// <summary>
    /// Returns the index of a field, or -1. Files usually contain the fields in their order, so the search starts at the field
    /// after the previous one.
    /// </summary>
    int IndexOf(JsonProperty property, int expectedIndex)
    {
        for (int i = 0; i < fields.Length; i++)
        {
            int index = (expectedIndex + i) % fields.Length;
            if (property.NameEquals(fields[index].Utf8Name))
                return index;
        }
        return -1;
    }

    static IEnumerable<(FieldInfo, string)> GetStoredFields(Type declaringType)
    {
        const BindingFlags DeclaredMembers =
            BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;
        foreach (var field in declaringType.GetFields(DeclaredMembers).OrderBy(f => f.MetadataToken))
        {
            var property = FindProperty(declaringType, field);
            var attribute = field.GetCustomAttribute<StoredAttribute>() ?? property?.GetCustomAttribute<StoredAttribute>();
            bool isStored =
                attribute is not null
                || (field is { IsPublic: true, IsInitOnly: false } && !field.IsDefined(typeof(NotStoredAttribute)));
            if (!isStored)
                continue;
            if (ValueFormat.GetForField(field.FieldType) is not null)
                yield return (field, attribute?.Name ?? property?.Name ?? field.Name);
            else if (attribute is not null)
                throw new InvalidOperationException(
                    $"{declaringType}.{field.Name} is marked as stored, but fields of type {field.FieldType} cannot be stored"
                );
        }
    }

    /// <summary>Returns the property whose backing field this is, or null.</summary>
    static PropertyInfo? FindProperty(Type declaringType, FieldInfo field) =>
        field.IsDefined(typeof(CompilerGeneratedAttribute)) && field.Name.IndexOf('>') is > 1 and var end
            ? declaringType.GetProperty(
                field.Name[1..end],
                BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly
            )
            : null;
}

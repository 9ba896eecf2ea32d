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
    static readonly ConcurrentDictionary<Type, StoredType> known = new();

    readonly Type type;
    readonly FieldInfo[] declared;
    readonly StoredField[] fields;
    readonly Lazy<object> fresh;

    StoredType(Type type)
    {
        this.type = type;
        fresh = new(() =>
        {
            object made = Activator.CreateInstance(type)!;
            CallHook(made, static hooks => hooks.BeforeStoring());
            return made;
        });
        var found = new List<(FieldInfo Field, string Name)>();
        for (var level = type; level is not null && level != typeof(object) && level != typeof(ValueType); level = level.BaseType)
            found.InsertRange(0, DeclaredBy(level));
        declared = [.. found.Select(f => f.Field)];
        var offsets = FieldOffsets.Of(declared);
        fields = [.. found.Select((f, i) => ValueFormat.OfField(f.Field.FieldType)!.Field(f.Name, offsets[i]))];
        if (fields.GroupBy(f => f.Name).FirstOrDefault(same => same.Count() > 1) is { } twice)
            throw new InvalidOperationException($"{type} has two stored fields named \"{twice.Key}\"");
    }

    internal static StoredType Of(Type type) => known.GetOrAdd(type, static t => new(t));

    /// <summary>Sets the fields that the JSON contains. The others keep their values.</summary>
    internal void Read(object owner, JsonElement json, StoreReader reader)
    {
        CallHook(owner, static hooks => hooks.BeforeStoring());
        Read(ref FieldOffsets.Start(owner), json, reader);
        CallHook(owner, static hooks => hooks.AfterLoading());
    }

    internal void Read(ref byte owner, JsonElement json, StoreReader reader)
    {
        int expected = 0;
        foreach (JsonProperty property in json.EnumerateObject())
        {
            int at = IndexOf(property, expected);
            if (at < 0)
            {
                reader.UnknownField(type, property.Name, fields.Select(f => f.Name));
                continue;
            }
            if (property.Value.ValueKind == JsonValueKind.Null && IsNeeded(declared[at]))
                reader.Report($"{property.Name} cannot be null");
            else
                fields[at].Read(ref owner, property.Value, reader);
            expected = at + 1;
        }
    }

    /// <summary>
    /// Writes the fields that differ from the object over which they will be read. By default, this is a new object;
    /// <paramref name="over"/> is the initial value if the owner of a record creates it.
    /// </summary>
    internal void Write(object owner, StoreWriter writer, object? over = null)
    {
        CallHook(owner, static hooks => hooks.BeforeStoring());
        Write(ref FieldOffsets.Start(owner), ref FieldOffsets.Start(over ?? fresh.Value), writer);
    }

    internal void Write(ref byte owner, ref byte over, StoreWriter writer)
    {
        writer.Json.WriteStartObject();
        foreach (StoredField field in fields)
            field.Write(ref owner, ref over, writer);
        writer.Json.WriteEndObject();
    }

    internal void Copy(object from, object to, CopiedObjects copies)
    {
        CallHook(from, static hooks => hooks.BeforeStoring());
        Copy(ref FieldOffsets.Start(from), ref FieldOffsets.Start(to), copies);
        CallHook(to, static hooks => hooks.AfterLoading());
    }

    internal void Copy(ref byte from, ref byte to, CopiedObjects copies)
    {
        foreach (StoredField field in fields)
            field.Copy(ref from, ref to, copies);
    }

    /// <summary>
    /// Returns whether the field must not be null. This applies to strings, lists and records that are not nullable, but not to
    /// references to engine objects, which can be missing at any time.
    /// </summary>
    static bool IsNeeded(FieldInfo field) =>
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
    int IndexOf(JsonProperty property, int expected)
    {
        for (int i = 0; i < fields.Length; i++)
        {
            int at = (expected + i) % fields.Length;
            if (property.NameEquals(fields[at].Key))
                return at;
        }
        return -1;
    }

    static IEnumerable<(FieldInfo, string)> DeclaredBy(Type level)
    {
        const BindingFlags Own = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;
        foreach (var field in level.GetFields(Own).OrderBy(f => f.MetadataToken))
        {
            var property = PropertyOf(level, field);
            var mark = field.GetCustomAttribute<StoredAttribute>() ?? property?.GetCustomAttribute<StoredAttribute>();
            bool stored =
                mark is not null
                || (field is { IsPublic: true, IsInitOnly: false } && !field.IsDefined(typeof(NotStoredAttribute)));
            if (!stored)
                continue;
            if (ValueFormat.OfField(field.FieldType) is not null)
                yield return (field, mark?.Name ?? property?.Name ?? field.Name);
            else if (mark is not null)
                throw new InvalidOperationException(
                    $"{level}.{field.Name} is marked as stored, but fields of type {field.FieldType} cannot be stored"
                );
        }
    }

    /// <summary>Returns the property whose backing field this is, or null.</summary>
    static PropertyInfo? PropertyOf(Type level, FieldInfo field) =>
        field.IsDefined(typeof(CompilerGeneratedAttribute)) && field.Name.IndexOf('>') is > 1 and var end
            ? level.GetProperty(
                field.Name[1..end],
                BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly
            )
            : null;
}

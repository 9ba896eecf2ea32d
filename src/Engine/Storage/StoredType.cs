using System.Collections.Concurrent;
using System.Reflection;
using System.Runtime.CompilerServices;
using System.Text.Json;

namespace Engine;

/// <summary>
/// The stored fields of a type, found once: those of its bases first, each in the order of its declaration. Public fields
/// are stored when their values can be, others when <see cref="StoredAttribute"/> says so.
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

    /// <summary>Fills in the fields that the text names; the others stay as they are.</summary>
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
    /// Writes the fields that differ from those of the object that they will be read over: a new one, unless
    /// <paramref name="over"/> is what the owner of a record makes it with.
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

    /// <summary>A text, a list or a record that its owner always has. References can be missing at any time.</summary>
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

    /// <summary>Files mostly name the fields in their order, so the search begins after the one that came last.</summary>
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
                throw new InvalidOperationException($"{level}.{field.Name} is to be stored, but a {field.FieldType} cannot be");
        }
    }

    /// <summary>The property for which the compiler made the field, if it did.</summary>
    static PropertyInfo? PropertyOf(Type level, FieldInfo field) =>
        field.IsDefined(typeof(CompilerGeneratedAttribute)) && field.Name.IndexOf('>') is > 1 and var end
            ? level.GetProperty(
                field.Name[1..end],
                BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly
            )
            : null;
}

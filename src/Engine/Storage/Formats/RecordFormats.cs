using System.Runtime.CompilerServices;
using System.Text.Json;

namespace Engine;

/// <summary>
/// Stores a record, which is an object that only one field refers to, as a nested JSON object. Fields that the JSON does not
/// contain keep the values that the owner of the record gave them.
/// </summary>
sealed class RecordFormat<T> : ValueFormat<T?>
    where T : class
{
    public override void Read(ref T? value, JsonElement json, StoreReader reader)
    {
        if (json.ValueKind == JsonValueKind.Null)
        {
            value = null;
            return;
        }
        value ??= Activator.CreateInstance<T>();
        StoredType.Get(value.GetType()).Read(value, json, reader);
    }

    public override void Write(T? value, StoreWriter writer) => Write(value, null, writer);

    public override void Write(T? value, T? baseline, StoreWriter writer)
    {
        if (value is null)
            writer.Json.WriteNullValue();
        else
            StoredType.Get(value.GetType()).Write(value, writer, baseline?.GetType() == value.GetType() ? baseline : null);
    }

    public override void Copy(T? from, ref T? to, CopyMap copies)
    {
        if (from is null)
        {
            to = null;
            return;
        }
        if (to is null || to.GetType() != from.GetType())
            to = (T)Activator.CreateInstance(from.GetType())!;
        StoredType.Get(from.GetType()).Copy(from, to, copies);
    }
}

/// <summary>Stores a struct with stored fields.</summary>
sealed class StructFormat<T> : ValueFormat<T>
    where T : struct
{
    static readonly StoredType storedType = StoredType.Get(typeof(T));

    public override void Read(ref T value, JsonElement json, StoreReader reader) =>
        storedType.Read(ref Unsafe.As<T, byte>(ref value), json, reader);

    public override void Write(T value, StoreWriter writer) => Write(value, Initial, writer);

    public override void Write(T value, T baseline, StoreWriter writer) =>
        storedType.Write(ref Unsafe.As<T, byte>(ref value), ref Unsafe.As<T, byte>(ref baseline), writer);

    /// <summary>Gets a struct with the values that its parameterless constructor sets, if it has one.</summary>
    internal override T Initial => Activator.CreateInstance<T>();

    public override void Copy(T from, ref T to, CopyMap copies) =>
        storedType.Copy(ref Unsafe.As<T, byte>(ref from), ref Unsafe.As<T, byte>(ref to), copies);
}

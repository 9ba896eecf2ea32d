using System.Text;
using System.Text.Json;

namespace Engine;

/// <summary>A field of a stored type: its name in files, its offset in the object and the format of its values.</summary>
abstract class StoredField(string name)
{
    internal string Name => name;

    /// <summary>Gets the name as UTF-8, for fast comparisons by the JSON reader.</summary>
    internal byte[] Utf8Name { get; } = Encoding.UTF8.GetBytes(name);

    internal abstract void Read(ref byte owner, JsonElement json, StoreReader reader);

    /// <summary>
    /// Writes the field, unless it has the same value in the baseline, which is the state of the object before the file is
    /// loaded.
    /// </summary>
    internal abstract void Write(ref byte owner, ref byte baseline, StoreWriter writer);

    internal abstract void Copy(ref byte from, ref byte to, CopyMap copies);
}

sealed class StoredField<T>(string name, nint offset, ValueFormat<T> format) : StoredField(name)
{
    internal override void Read(ref byte owner, JsonElement json, StoreReader reader) =>
        reader.Read(format, ref FieldOffsets.GetField<T>(ref owner, offset), json, Name);

    internal override void Write(ref byte owner, ref byte baseline, StoreWriter writer)
    {
        var value = FieldOffsets.GetField<T>(ref owner, offset);
        var baselineValue = FieldOffsets.GetField<T>(ref baseline, offset);
        if (writer.HasEqualForm(format, value, baselineValue))
            return;
        writer.Json.WritePropertyName(Utf8Name);
        format.Write(value, baselineValue, writer);
    }

    internal override void Copy(ref byte from, ref byte to, CopyMap copies) =>
        format.Copy(FieldOffsets.GetField<T>(ref from, offset), ref FieldOffsets.GetField<T>(ref to, offset), copies);
}

/*
 * Lets each parameter read and write itself, and copies by filling the existing target object
 * instead of replacing it.
 */
using System.Text.Json;

namespace Engine.Rendering;

/// <summary>Stores the settings of volume components, each by its own rules.</summary>
sealed class VolumeParameterFormat<T> : ValueFormat<T>
    where T : VolumeParameter
{
    internal override void Read(ref T value, JsonElement json, StoreReader reader) => value.Read(json, reader);

    internal override void Write(T value, StoreWriter writer) => value.Write(null, writer);

    internal override void Write(T value, T over, StoreWriter writer) => value.Write(over, writer);

    internal override void Copy(T from, ref T to, CopiedObjects copies)
    {
        // Skips Restrict and the change count; the next line counts a change only if the override
        // state differs.
        to.CopyValue(from);
        to.overrideState = from.overrideState;
    }
}

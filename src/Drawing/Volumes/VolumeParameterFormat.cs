/*
 * Forwards storing to the parameter's own methods and fills the instance it is given, so Read and
 * Copy need one that already exists.
 */
using System.Text.Json;

namespace Engine.Rendering;

/// <summary>Reads and writes the settings of volume components.</summary>
sealed class VolumeParameterFormat<T> : ValueFormat<T>
    where T : VolumeParameter
{
    protected override bool CanStore => VolumeParameter.CanStore(typeof(T));

    public override void Read(ref T value, JsonElement json, StoreReader reader) => value.Read(json, reader);

    public override void Write(T value, StoreWriter writer) => value.Write(null, writer);

    public override void Write(T value, T existing, StoreWriter writer) => value.Write(existing, writer);

    public override void Copy(T from, ref T to, CopyMap copies)
    {
        to.CopyValue(from);
        // Unlike CopyValue, this setter raises ChangeCount, but only if the two states differ.
        to.overrideState = from.overrideState;
    }
}

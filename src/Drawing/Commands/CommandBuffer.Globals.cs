/*
 * Records changes to shader values that belong to no single material or draw, and applies them to
 * the static Globals class when the commands run. Numeric setters meet in SetGlobal, which stores
 * a kind and the raw bytes of the values. Textures and buffers are recorded by reference instead
 * and looked up at execution, so Run sees the object itself rather than a copy of its contents.
 */
using System.Runtime.InteropServices;

namespace Engine.Rendering;

// Global values and keywords. Shaders use them if neither the property block nor the material has a value.
public sealed partial class CommandBuffer
{
    public void SetGlobalFloat(int id, float value) => SetGlobal(id, ValueKind.Float, new ReadOnlySpan<float>(in value));

    public void SetGlobalInt(int id, int value) => SetGlobal(id, ValueKind.Int, new ReadOnlySpan<int>(in value));

    public void SetGlobalVector(int id, Vector4 value) => SetGlobal(id, ValueKind.Vector, new ReadOnlySpan<Vector4>(in value));

    /// <summary>
    /// Converts the color implicitly to a Vector4, so it is recorded with the kind Vector like any
    /// other vector.
    /// </summary>
    public void SetGlobalColor(int id, Color value) => SetGlobalVector(id, value);

    public void SetGlobalMatrix(int id, in Matrix4x4 value) =>
        SetGlobal(id, ValueKind.Matrix, new ReadOnlySpan<Matrix4x4>(in value));

    /// <summary>
    /// An array has the same kind as a single float, and its length follows from the data: 5 floats
    /// become 20 bytes and reach Globals as 5 words.
    /// </summary>
    public void SetGlobalFloatArray(int id, ReadOnlySpan<float> values) => SetGlobal(id, ValueKind.Float, values);

    public void SetGlobalVectorArray(int id, ReadOnlySpan<Vector4> values) => SetGlobal(id, ValueKind.Vector, values);

    public void SetGlobalMatrixArray(int id, ReadOnlySpan<Matrix4x4> values) => SetGlobal(id, ValueKind.Matrix, values);

    /// <summary>
    /// Sets a global texture. If the texture is null or destroyed, shaders read the default texture of the property.
    /// </summary>
    public void SetGlobalTexture(int id, RenderTargetId texture) => commands.Add(new GlobalTexture(id, new(commands, texture)));

    public void SetGlobalBuffer(int id, ComputeBuffer? buffer) => commands.Add(new GlobalBuffer(id, commands.AddObject(buffer)));

    /// <summary>
    /// The name is turned into its number while recording, so the command holds no string and Run
    /// needs no lookup.
    /// </summary>
    public void SetKeyword(string keyword, bool isEnabled) => commands.Add(new Keyword(KeywordSet.GetId(keyword), isEnabled));

    public void EnableKeyword(string keyword) => SetKeyword(keyword, true);

    public void DisableKeyword(string keyword) => SetKeyword(keyword, false);

    void SetGlobal<T>(int id, ValueKind kind, ReadOnlySpan<T> values)
        where T : unmanaged => commands.Add(new GlobalValue(id, kind), MemoryMarshal.AsBytes(values));

    readonly record struct GlobalValue(int Id, ValueKind Kind) : ICommand<GlobalValue>
    {
        public static void Run(in GlobalValue c, CommandList list, ReadOnlySpan<byte> data) =>
            Globals.Set(c.Id, c.Kind, MemoryMarshal.Cast<byte, uint>(data));
    }

    readonly record struct GlobalTexture(int Id, RecordedTarget Texture) : ICommand<GlobalTexture>
    {
        public static void Run(in GlobalTexture c, CommandList list, ReadOnlySpan<byte> _)
        {
            // The id is kept in a local because it supplies both the texture and the mip level
            // that shaders are to read.
            RenderTargetId id = c.Texture.GetId(list);
            Globals.SetResource(c.Id, ValueKind.Texture, RenderTargets.Resolve(id), id.Mip);
        }
    }

    readonly record struct GlobalBuffer(int Id, int Buffer) : ICommand<GlobalBuffer>
    {
        /// <summary>
        /// A null buffer is not skipped: it reaches SetResource as null and so replaces the earlier
        /// entry.
        /// </summary>
        public static void Run(in GlobalBuffer c, CommandList list, ReadOnlySpan<byte> _) =>
            Globals.SetResource(c.Id, ValueKind.Buffer, list.GetOrNull<ComputeBuffer>(c.Buffer));
    }

    readonly record struct Keyword(int Id, bool IsEnabled) : ICommand<Keyword>
    {
        public static void Run(in Keyword c, CommandList list, ReadOnlySpan<byte> _) => Globals.SetKeyword(c.Id, c.IsEnabled);
    }
}

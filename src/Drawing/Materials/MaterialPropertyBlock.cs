/*
 * Collects property values in a PropertySheet of its own, using the same ids and value kinds as
 * Material, so that both sheets can be combined when a draw's uniform block is packed. The setters
 * by id write directly to the sheet, and those by name resolve the id first. No shader is known
 * here, so nothing is checked against a declaration.
 */
using System.Runtime.InteropServices;
using Engine.Rendering;

namespace Engine;

/// <summary>Property values that override those of the material in specific draws.</summary>
[ScriptApi]
public sealed class MaterialPropertyBlock
{
    /// <summary>
    /// The same sheet is kept for the lifetime of the block; Clear empties it instead of replacing
    /// it.
    /// </summary>
    internal PropertySheet Values { get; } = new();

    /// <summary>
    /// A block without values is still not empty while its sheet has a nonzero keyword.
    /// </summary>
    public bool isEmpty => Values.Count == 0 && Values.Keyword == 0;

    public void Clear() => Values.Clear();

    public void SetFloat(int id, float value) => Values.Set(id, ValueKind.Float, value);

    public void SetInt(int id, int value) => Values.Set(id, ValueKind.Int, value);

    public void SetVector(int id, Vector4 value) => Values.Set(id, ValueKind.Vector, value);

    /// <summary>
    /// Uses the vector kind, as Material.SetColor does, so a color and a vector with the same id
    /// are interchangeable.
    /// </summary>
    public void SetColor(int id, Color value) => Values.Set(id, ValueKind.Vector, value);

    public void SetMatrix(int id, Matrix4x4 value) => Values.Set(id, ValueKind.Matrix, value);

    /// <summary>
    /// Takes a span, so a caller can pass part of a larger array. The floats are reinterpreted as
    /// 32-bit words, not converted.
    /// </summary>
    public void SetFloatArray(int id, ReadOnlySpan<float> values) =>
        Values.Set(id, ValueKind.Float, MemoryMarshal.Cast<float, uint>(values));

    public void SetVectorArray(int id, ReadOnlySpan<Vector4> values) =>
        Values.Set(id, ValueKind.Vector, MemoryMarshal.Cast<Vector4, uint>(values));

    /// <summary>
    /// The matrices are passed on as one flat run of words, 16 for each matrix.
    /// </summary>
    public void SetMatrixArray(int id, ReadOnlySpan<Matrix4x4> values) =>
        Values.Set(id, ValueKind.Matrix, MemoryMarshal.Cast<Matrix4x4, uint>(values));

    public void SetTexture(int id, Texture? value) => Values.Set(id, ValueKind.Texture, value);

    /// <summary>
    /// Sets a texture that is clamped at its edges, even if its sampler settings repeat it. This avoids visible seams from the
    /// opposite edge if the texture is shown only once.
    /// </summary>
    [NoVAzaviz]
    public void SetClampedTexture(int id, Texture? value) => Values.Set(id, ValueKind.Texture, value, PropertySheet.ClampedMip);

    public void SetBuffer(int id, ComputeBuffer? value) => Values.Set(id, ValueKind.Buffer, value);

    public void SetFloat(string name, float value) => SetFloat(Shader.PropertyToID(name), value);

    public void SetInt(string name, int value) => SetInt(Shader.PropertyToID(name), value);

    public void SetVector(string name, Vector4 value) => SetVector(Shader.PropertyToID(name), value);

    public void SetColor(string name, Color value) => SetColor(Shader.PropertyToID(name), value);

    public void SetMatrix(string name, Matrix4x4 value) => SetMatrix(Shader.PropertyToID(name), value);

    /// <summary>
    /// The array converts implicitly to a span, so null is treated like an empty array.
    /// </summary>
    public void SetFloatArray(string name, float[] values) => SetFloatArray(Shader.PropertyToID(name), values);

    public void SetVectorArray(string name, Vector4[] values) => SetVectorArray(Shader.PropertyToID(name), values);

    public void SetMatrixArray(string name, Matrix4x4[] values) => SetMatrixArray(Shader.PropertyToID(name), values);

    public void SetTexture(string name, Texture? value) => SetTexture(Shader.PropertyToID(name), value);
}

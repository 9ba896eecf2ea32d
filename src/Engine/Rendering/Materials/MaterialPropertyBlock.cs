/*
 * Carries shader property values, keyed by integer id, that go along with single draws, so objects
 * can differ while sharing one material. The setters that take a name turn it into an id with
 * Shader.PropertyToID and hand over to the setter of the same type that takes an id, so both forms
 * reach the same property.
 */
namespace Engine;

/// <summary>Values that override a material's for the draws they are handed to. An empty block overrides nothing.</summary>
public sealed class MaterialPropertyBlock
{
    public bool isEmpty => throw new NotImplementedException();

    public void Clear() => throw new NotImplementedException();

    public void SetFloat(int id, float value) => throw new NotImplementedException();

    public void SetInt(int id, int value) => throw new NotImplementedException();

    public void SetVector(int id, Vector4 value) => throw new NotImplementedException();

    public void SetColor(int id, Color value) => throw new NotImplementedException();

    public void SetMatrix(int id, in Matrix4x4 value) => throw new NotImplementedException();

    public void SetFloatArray(int id, ReadOnlySpan<float> values) => throw new NotImplementedException();

    public void SetVectorArray(int id, ReadOnlySpan<Vector4> values) => throw new NotImplementedException();

    public void SetMatrixArray(int id, ReadOnlySpan<Matrix4x4> values) => throw new NotImplementedException();

    public void SetTexture(int id, Texture? value) => throw new NotImplementedException();

    public void SetBuffer(int id, ComputeBuffer? value) => throw new NotImplementedException();

    /// <summary>
    /// The name is looked up at each call; code that sets a property often can keep the id and call
    /// the other overload.
    /// </summary>
    public void SetFloat(string name, float value) => SetFloat(Shader.PropertyToID(name), value);

    public void SetInt(string name, int value) => SetInt(Shader.PropertyToID(name), value);

    public void SetVector(string name, Vector4 value) => SetVector(Shader.PropertyToID(name), value);

    public void SetColor(string name, Color value) => SetColor(Shader.PropertyToID(name), value);

    public void SetMatrix(string name, Matrix4x4 value) => SetMatrix(Shader.PropertyToID(name), value);

    /// <summary>
    /// The array converts implicitly to a span over the same elements, without a copy; a null array
    /// arrives as an empty span.
    /// </summary>
    public void SetFloatArray(string name, float[] values) => SetFloatArray(Shader.PropertyToID(name), values);

    public void SetVectorArray(string name, Vector4[] values) => SetVectorArray(Shader.PropertyToID(name), values);

    public void SetMatrixArray(string name, Matrix4x4[] values) => SetMatrixArray(Shader.PropertyToID(name), values);

    /// <summary>
    /// Null is passed on as it is. Buffers have no setter by name, so their callers must supply the
    /// id.
    /// </summary>
    public void SetTexture(string name, Texture? value) => SetTexture(Shader.PropertyToID(name), value);
}

namespace Engine.Rendering;

// Values and keywords that every shader reads where neither a property block nor the material has its own.
public sealed partial class CommandBuffer
{
    public void SetGlobalFloat(int id, float value) => throw new NotImplementedException();

    public void SetGlobalInt(int id, int value) => throw new NotImplementedException();

    public void SetGlobalVector(int id, Vector4 value) => throw new NotImplementedException();

    public void SetGlobalColor(int id, Color value) => SetGlobalVector(id, value);

    public void SetGlobalMatrix(int id, in Matrix4x4 value) => throw new NotImplementedException();

    public void SetGlobalFloatArray(int id, ReadOnlySpan<float> values) => throw new NotImplementedException();

    public void SetGlobalVectorArray(int id, ReadOnlySpan<Vector4> values) => throw new NotImplementedException();

    public void SetGlobalMatrixArray(int id, ReadOnlySpan<Matrix4x4> values) => throw new NotImplementedException();

    /// <summary>An empty or freed texture reads as the default texture of the property.</summary>
    public void SetGlobalTexture(int id, RenderTargetId texture) => throw new NotImplementedException();

    public void SetGlobalBuffer(int id, ComputeBuffer? buffer) => throw new NotImplementedException();

    public void SetKeyword(string keyword, bool on) => throw new NotImplementedException();

    public void EnableKeyword(string keyword) => SetKeyword(keyword, true);

    public void DisableKeyword(string keyword) => SetKeyword(keyword, false);
}

namespace Engine;

/// <summary>Programs that compute instead of draw, one a kernel. Values stay set across dispatches and frames.</summary>
public sealed class ComputeShader : Object
{
    internal ComputeShader() { }

    /// <summary>The kernel's number in the order of the file; an unknown name is an error.</summary>
    public int FindKernel(string name) => throw new NotImplementedException();

    public bool HasKernel(string name) => throw new NotImplementedException();

    public void EnableKeyword(string keyword) => throw new NotImplementedException();

    public void DisableKeyword(string keyword) => throw new NotImplementedException();

    public void SetFloat(int id, float value) => throw new NotImplementedException();

    public void SetInt(int id, int value) => throw new NotImplementedException();

    public void SetVector(int id, Vector4 value) => throw new NotImplementedException();

    public void SetVectorArray(int id, Vector4[] values) => throw new NotImplementedException();

    public void SetMatrix(int id, Matrix4x4 value) => throw new NotImplementedException();

    public void SetTexture(int kernel, int id, Texture? texture, int mip = 0) => throw new NotImplementedException();

    public void SetBuffer(int kernel, int id, ComputeBuffer? buffer) => throw new NotImplementedException();

    /// <summary>Runs a kernel at once.</summary>
    public void Dispatch(int kernel, int groupsX, int groupsY, int groupsZ) => throw new NotImplementedException();
}

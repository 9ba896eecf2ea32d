namespace Engine;

/// <summary>
/// A shader with values for its properties. Draws read the values when they execute. Values that the shader does not
/// declare are kept without complaint: another shader may ask for them.
/// </summary>
public sealed partial class Material : Object
{
    public Material(Shader shader) => throw new NotImplementedException();

    /// <summary>A copy with the same shader, values, keywords and queue.</summary>
    public Material(Material source) => throw new NotImplementedException();

    public Shader shader { get; set; }

    /// <summary>Where draws of this material stand in the order; the shader's own until it is set, and again after -1.</summary>
    public int renderQueue { get; set; }
    public bool enableInstancing { get; set; }
    public int passCount => throw new NotImplementedException();

    /// <summary>The property "_BaseMap", or "_MainTex" where the shader has that one.</summary>
    public Texture? mainTexture { get; set; }

    /// <summary>The property "_BaseColor", or "_Color" where the shader has that one.</summary>
    public Color color { get; set; }

    public string[] shaderKeywords { get; set; } = [];

    public void CopyPropertiesFromMaterial(Material source) => throw new NotImplementedException();

    public void EnableKeyword(string keyword) => throw new NotImplementedException();

    public void DisableKeyword(string keyword) => throw new NotImplementedException();

    public void SetKeyword(string keyword, bool on)
    {
        if (on)
            EnableKeyword(keyword);
        else
            DisableKeyword(keyword);
    }

    public bool IsKeywordEnabled(string keyword) => throw new NotImplementedException();

    public void ClearKeywords() => throw new NotImplementedException();

    /// <summary>The pass of that name, -1 when there is none.</summary>
    public int FindPass(string passName) => throw new NotImplementedException();

    public string GetPassName(int pass) => throw new NotImplementedException();

    /// <summary>The value of a tag of the shader, e.g. "UniversalMaterialType"; the fallback when it has none.</summary>
    public string GetTag(string tag, string fallback = "") => throw new NotImplementedException();

    public void SetShaderPassEnabled(string lightMode, bool enabled) => throw new NotImplementedException();

    public bool GetShaderPassEnabled(string lightMode) => throw new NotImplementedException();

    /// <summary>The shader declares the property or the material holds a value for it.</summary>
    public bool HasProperty(int id) => throw new NotImplementedException();

    public bool HasFloat(int id) => throw new NotImplementedException();

    public bool HasInt(int id) => throw new NotImplementedException();

    public bool HasColor(int id) => throw new NotImplementedException();

    public bool HasVector(int id) => throw new NotImplementedException();

    public bool HasMatrix(int id) => throw new NotImplementedException();

    public bool HasTexture(int id) => throw new NotImplementedException();

    public float GetFloat(int id) => throw new NotImplementedException();

    public int GetInt(int id) => throw new NotImplementedException();

    public Vector4 GetVector(int id) => throw new NotImplementedException();

    public Color GetColor(int id) => throw new NotImplementedException();

    public Matrix4x4 GetMatrix(int id) => throw new NotImplementedException();

    public Texture? GetTexture(int id) => throw new NotImplementedException();

    public void SetFloat(int id, float value) => throw new NotImplementedException();

    public void SetInt(int id, int value) => throw new NotImplementedException();

    public void SetVector(int id, Vector4 value) => throw new NotImplementedException();

    public void SetColor(int id, Color value) => throw new NotImplementedException();

    public void SetMatrix(int id, Matrix4x4 value) => throw new NotImplementedException();

    public void SetFloatArray(int id, float[] values) => throw new NotImplementedException();

    public void SetVectorArray(int id, Vector4[] values) => throw new NotImplementedException();

    public void SetMatrixArray(int id, Matrix4x4[] values) => throw new NotImplementedException();

    public void SetTexture(int id, Texture? value) => throw new NotImplementedException();

    public void SetBuffer(int id, ComputeBuffer? value) => throw new NotImplementedException();

    // Each of these also exists with the property's name in place of its id.
}

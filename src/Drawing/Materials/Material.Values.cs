/*
 * Reads and writes a material's property values by integer id, keeping them in the PropertySheet
 * called Values. Setters store a value with its ValueKind and do not check it against the shader.
 * Numeric getters ask the sheet first and fall back on GetDefault, which reads the shader's
 * declaration. The typed Has methods go through HasValue, where a declaration takes precedence
 * over a stored value. The string overloads resolve the name with Shader.PropertyToID and end in
 * the same sheet.
 */
using System.Runtime.InteropServices;
using Engine.Rendering;

namespace Engine;

// The property values. For a property without a value in the material, the shader's default or zero is returned; for matrices,
// always the identity, and for textures null.
public sealed partial class Material
{
    /// <summary>Returns whether the shader declares the property or the material has a value for it.</summary>
    public bool HasProperty(int id) => HasDeclaration(id) || Values.Has(id);

    /// <summary>
    /// False for a property declared with another type, even if a float was stored for it.
    /// </summary>
    public bool HasFloat(int id) => HasValue(id, PropertyType.Float, ValueKind.Float);

    public bool HasInt(int id) => HasValue(id, PropertyType.Int, ValueKind.Int);

    public bool HasColor(int id) => HasValue(id, PropertyType.Color, ValueKind.Vector);

    /// <summary>
    /// A declared color also counts as a vector, but HasColor is false for a declared vector.
    /// Without a declaration the two agree, because SetVector and SetColor store the same kind.
    /// </summary>
    public bool HasVector(int id) =>
        HasValue(id, PropertyType.Vector, ValueKind.Vector) || HasValue(id, PropertyType.Color, ValueKind.Vector);

    public bool HasMatrix(int id) => HasValue(id, PropertyType.Matrix, ValueKind.Matrix);

    /// <summary>
    /// True for a declared texture property even while GetTexture returns null.
    /// </summary>
    public bool HasTexture(int id) => HasValue(id, PropertyType.Texture, ValueKind.Texture);

    /// <summary>
    /// A value stored as an int must be read as an int and then converted: after SetInt with 3,
    /// this returns 3.0.
    /// </summary>
    public float GetFloat(int id) =>
        Values.GetKind(id) == ValueKind.Int ? Values.Get<int>(id) : Values.Get(id, GetDefault(id, 0));

    /// <summary>
    /// An int is returned directly, which keeps numbers exact that a float cannot hold, such as
    /// 16777217. A float or a default is truncated toward zero, so 2.7 gives 2 and -2.7 gives -2.
    /// </summary>
    public int GetInt(int id) =>
        Values.GetKind(id) == ValueKind.Int ? Values.Get<int>(id) : (int)Values.Get(id, GetDefault(id, 0));

    /// <summary>
    /// The default is built per component, so a declaration with the single default 5 gives (5, 0,
    /// 0, 0).
    /// </summary>
    public Vector4 GetVector(int id) =>
        Values.Get(id, new Vector4(GetDefault(id, 0), GetDefault(id, 1), GetDefault(id, 2), GetDefault(id, 3)));

    public Color GetColor(int id) => GetVector(id);

    public Matrix4x4 GetMatrix(int id) => Values.Get(id, Matrix4x4.identity);

    public Texture? GetTexture(int id) => Values.GetTexture(id);

    public void SetFloat(int id, float value) => Values.Set(id, ValueKind.Float, value);

    public void SetInt(int id, int value) => Values.Set(id, ValueKind.Int, value);

    public void SetVector(int id, Vector4 value) => Values.Set(id, ValueKind.Vector, value);

    /// <summary>
    /// Stored with the vector kind, because GetColor reads through GetVector.
    /// </summary>
    public void SetColor(int id, Color value) => Values.Set(id, ValueKind.Vector, value);

    public void SetMatrix(int id, Matrix4x4 value) => Values.Set(id, ValueKind.Matrix, value);

    /// <summary>
    /// Reinterprets the floats as 32-bit words without converting them. The kind is that of a
    /// single float, and a null array arrives as an empty span.
    /// </summary>
    public void SetFloatArray(int id, float[] values) => Values.Set(id, ValueKind.Float, MemoryMarshal.Cast<float, uint>(values));

    public void SetVectorArray(int id, Vector4[] values) =>
        Values.Set(id, ValueKind.Vector, MemoryMarshal.Cast<Vector4, uint>(values));

    public void SetMatrixArray(int id, Matrix4x4[] values) =>
        Values.Set(id, ValueKind.Matrix, MemoryMarshal.Cast<Matrix4x4, uint>(values));

    public void SetTexture(int id, Texture? value) => Values.Set(id, ValueKind.Texture, value);

    public void SetBuffer(int id, ComputeBuffer? value) => Values.Set(id, ValueKind.Buffer, value);

    /// <summary>
    /// The name is resolved on each call. Code that runs often can keep the id, as the static
    /// fields of this class do.
    /// </summary>
    public bool HasProperty(string name) => HasProperty(Shader.PropertyToID(name));

    public bool HasFloat(string name) => HasFloat(Shader.PropertyToID(name));

    public bool HasInt(string name) => HasInt(Shader.PropertyToID(name));

    public bool HasColor(string name) => HasColor(Shader.PropertyToID(name));

    public bool HasVector(string name) => HasVector(Shader.PropertyToID(name));

    public bool HasMatrix(string name) => HasMatrix(Shader.PropertyToID(name));

    public bool HasTexture(string name) => HasTexture(Shader.PropertyToID(name));

    public float GetFloat(string name) => GetFloat(Shader.PropertyToID(name));

    public int GetInt(string name) => GetInt(Shader.PropertyToID(name));

    public Vector4 GetVector(string name) => GetVector(Shader.PropertyToID(name));

    public Color GetColor(string name) => GetColor(Shader.PropertyToID(name));

    public Matrix4x4 GetMatrix(string name) => GetMatrix(Shader.PropertyToID(name));

    public Texture? GetTexture(string name) => GetTexture(Shader.PropertyToID(name));

    /// <summary>Returns the scale of a texture's coordinates.</summary>
    public Vector2 GetTextureScale(string name) =>
        GetTextureTransform(name) is var transform ? new(transform.x, transform.y) : default;

    /// <summary>
    /// The var pattern always matches and only gives the result a name, so the default branch is
    /// not reached.
    /// </summary>
    public Vector2 GetTextureOffset(string name) =>
        GetTextureTransform(name) is var transform ? new(transform.z, transform.w) : default;

    public void SetFloat(string name, float value) => SetFloat(Shader.PropertyToID(name), value);

    public void SetInt(string name, int value) => SetInt(Shader.PropertyToID(name), value);

    public void SetVector(string name, Vector4 value) => SetVector(Shader.PropertyToID(name), value);

    public void SetColor(string name, Color value) => SetColor(Shader.PropertyToID(name), value);

    public void SetMatrix(string name, Matrix4x4 value) => SetMatrix(Shader.PropertyToID(name), value);

    public void SetFloatArray(string name, float[] values) => SetFloatArray(Shader.PropertyToID(name), values);

    public void SetVectorArray(string name, Vector4[] values) => SetVectorArray(Shader.PropertyToID(name), values);

    public void SetMatrixArray(string name, Matrix4x4[] values) => SetMatrixArray(Shader.PropertyToID(name), values);

    public void SetTexture(string name, Texture? value) => SetTexture(Shader.PropertyToID(name), value);

    public void SetBuffer(string name, ComputeBuffer? value) => SetBuffer(Shader.PropertyToID(name), value);

    /// <summary>
    /// Reads the whole transform first so that the offset survives: scale (2, 3) on (1, 1, 0.5, 0)
    /// stores (2, 3, 0.5, 0).
    /// </summary>
    public void SetTextureScale(string name, Vector2 value) =>
        SetVector(name + "_ST", GetTextureTransform(name) with { x = value.x, y = value.y });

    /// <summary>
    /// If no scale was set, this also stores the scale (1, 1) from the fallback.
    /// </summary>
    public void SetTextureOffset(string name, Vector2 value) =>
        SetVector(name + "_ST", GetTextureTransform(name) with { z = value.x, w = value.y });

    /// <summary>
    /// Scale (x, y) and offset (z, w) share one vector property, named after the texture with the
    /// suffix "_ST". The fallback leaves coordinates unchanged and does not consult the shader's
    /// default.
    /// </summary>
    Vector4 GetTextureTransform(string texture) => Values.Get(Shader.PropertyToID(texture + "_ST"), new Vector4(1f, 1f, 0f, 0f));

    internal bool HasDeclaration(int id) => FindDeclaration(id) is not null;

    /// <summary>
    /// Linear search, so the cost of a lookup grows with the number of properties in the shader.
    /// </summary>
    ShaderProperty? FindDeclaration(int id)
    {
        foreach (ShaderProperty property in shader.Properties)
            if (property.Id == id)
                return property;
        return null;
    }

    /// <summary>
    /// The stored kind matters only for undeclared properties. For declared ones the type decides,
    /// whether or not a value was set.
    /// </summary>
    bool HasValue(int id, PropertyType type, ValueKind kind) =>
        FindDeclaration(id) is { } p ? p.Type == type : Values.GetKind(id) == kind;

    /// <summary>
    /// Components past the end of the declared default are 0. The declared type is not checked.
    /// </summary>
    float GetDefault(int id, int component) =>
        FindDeclaration(id) is { } property && component < property.Default.Length ? property.Default[component] : 0f;
}

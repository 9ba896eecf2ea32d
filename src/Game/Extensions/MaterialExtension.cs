using Engine;

namespace VoskPallad;

/// <summary>
/// Sets material properties from single numbers, so that scripts need not create vectors. The methods do nothing if the material
/// is null.
/// </summary>
public static class MaterialExtension
{
    public static void MatSetVector4(this Material? material, string key, float x, float y, float z, float w) =>
        material?.SetVector(key, new(x, y, z, w));

    public static void MatSetColor(this Material? material, string key, float r, float g, float b, float a) =>
        material?.SetColor(key, new(r, g, b, a));

    public static void MatSetFloat(this Material? material, string key, float value) => material?.SetFloat(key, value);

    public static void MatSetTexture(this Material? material, string key, Texture? value) => material?.SetTexture(key, value);
}

using Engine;

namespace VoskPallad;

/// <summary>Sets values of materials, for scripts that have no vectors at hand. Without a material nothing happens.</summary>
public static class MaterialExtension
{
    public static void MatSetVector4(this Material? material, string key, float x, float y, float z, float w) =>
        material?.SetVector(key, new(x, y, z, w));

    public static void MatSetColor(this Material? material, string key, float r, float g, float b, float a) =>
        material?.SetColor(key, new(r, g, b, a));

    public static void MatSetFloat(this Material? material, string key, float value) => material?.SetFloat(key, value);

    public static void MatSetTexture(this Material? material, string key, Texture? value) => material?.SetTexture(key, value);
}

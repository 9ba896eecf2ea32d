namespace Engine.UI;

/// <summary>The default materials of elements.</summary>
static class UIMaterials
{
    static int lastSearchFrame = -1;

    /// <summary>Gets the material that multiplies a texture by the vertex colors.</summary>
    public static Material? Default => Get(ref field, "UI/Default");

    /// <summary>Gets the material that draws no color, but writes the visible shape of an element to the stencil.</summary>
    public static Material? Mask => Get(ref field, "UI/Mask");

    /// <summary>Gets the material that writes the shape of texts to the stencil.</summary>
    public static Material? TextMask => Get(ref field, "UI/TextMask");

    /// <summary>Gets the material that draws texts in the vertex colors.</summary>
    public static Material? Text => Get(ref field, "UI/Text");

    /// <summary>
    /// Returns a material, or null if its shader is not available yet. Scripts load the assets first. A missing shader is
    /// searched for once per frame.
    /// </summary>
    static Material? Get(ref Material? material, string shader)
    {
        if (material.Exists())
            return material;
        material = null;
        if (lastSearchFrame == Time.frameCount)
            return null;
        if (Shader.Find(shader) is { } loadedShader)
            material = new(loadedShader) { neverStored = true };
        else
            lastSearchFrame = Time.frameCount;
        return material;
    }
}

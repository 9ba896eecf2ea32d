namespace Engine.UI;

/// <summary>The materials of elements that have none of their own.</summary>
static class UIMaterials
{
    static int searchedFrame = -1;

    /// <summary>A texture times the colours of the vertices.</summary>
    public static Material? Default => Get(ref field, "UI/Default");

    /// <summary>Draws no colour: it marks in the stencil where an element has something to show.</summary>
    public static Material? Mask => Get(ref field, "UI/Mask");

    /// <summary>The same for letters of the atlas.</summary>
    public static Material? TextMask => Get(ref field, "UI/TextMask");

    /// <summary>The letters of the atlas in the colours of the vertices.</summary>
    public static Material? Text => Get(ref field, "UI/Text");

    /// <summary>Null until a script has opened the assets: that is looked for once a frame.</summary>
    static Material? Get(ref Material? material, string shader)
    {
        if (material.Exists())
            return material;
        material = null;
        if (searchedFrame == Time.frameCount)
            return null;
        if (Shader.Find(shader) is { } found)
            material = new(found) { neverStored = true };
        else
            searchedFrame = Time.frameCount;
        return material;
    }
}

namespace Engine.UI;

/// <summary>The materials of elements that have none of their own.</summary>
static class UIMaterials
{
    static Material? picture;

    /// <summary>A texture times the colours of the vertices.</summary>
    public static Material? Default => picture.Exists() ? picture : picture = New("UI/Default");

    static Material? New(string shader) =>
        Shader.Find(shader) is { } found ? new(found) { name = shader, neverStored = true } : null;
}

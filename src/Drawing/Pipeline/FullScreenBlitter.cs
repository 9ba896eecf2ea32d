namespace Engine.Rendering;

/// <summary>Sets the shader for texture copies. Pipelines provide their own shader and call this once for each view.</summary>
public static class FullScreenBlitter
{
    /// <param name="blit">The shader whose first pass copies "_MainTex", or null to keep the default.</param>
    /// <param name="blitColorAndDepth">Ignored: copies of color and depth do not need a shader.</param>
    public static void Initialize(Shader? blit, Shader? blitColorAndDepth)
    {
        _ = blitColorAndDepth;
        if (blit is not null && FullScreen.CopyMaterial.shader != blit)
            FullScreen.CopyMaterial = new(blit) { name = "Blit" };
    }
}

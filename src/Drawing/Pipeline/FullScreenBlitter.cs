namespace Engine.Rendering;

/// <summary>The shaders that plain copies of pictures go through. Pipelines bring their own, once for each of their views.</summary>
public static class FullScreenBlitter
{
    /// <param name="blit">Copies "_MainTex" with its first pass; none keeps the engine's own.</param>
    /// <param name="blitColorAndDepth">For copies of colour and depth together, which this device makes without drawing.</param>
    public static void Initialize(Shader? blit, Shader? blitColorAndDepth)
    {
        _ = blitColorAndDepth;
        if (blit is not null && FullScreen.Copy.shader != blit)
            FullScreen.Copy = new(blit) { name = "Blit" };
    }
}

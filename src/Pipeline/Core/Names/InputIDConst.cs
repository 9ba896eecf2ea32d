using Engine;

namespace NimbraRenderer;

/// <summary>The shader properties under which passes read their inputs.</summary>
public static class InputIDConst
{
    /// <summary>Binds nothing.</summary>
    public const int None = 0;
    public static readonly int SourceTexture = Shader.PropertyToID("_SourceTex");
}

using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>The tags that select the shader passes of objects.</summary>
public static class NBRPShaderTags
{
    public static readonly ShaderTagId _ShaderTagUniversalGBuffer = new("UniversalGBuffer");
    public static readonly ShaderTagId _ShaderTagUniversalGBufferPLS = new("UniversalGBufferPLS");
    public static readonly ShaderTagId _ShaderTagUniversalForwardOnly = new("UniversalForwardOnly");
    public static readonly ShaderTagId _ShaderTagSRPDefaultUnlit = new("SRPDefaultUnlit");
    public static readonly ShaderTagId _ShaderTagUniversalForward = new("UniversalForward");
    public static readonly ShaderTagId _TransparentRWDepth = new("UniversalForwardTransparentRWDepth");

    /// <summary>
    /// The tag of fast-moving effects such as rain, which are drawn after TAA because averaging several frames would erase
    /// them.
    /// </summary>
    public static readonly ShaderTagId _ShaderTagFleeting = new("Fleeting");
    public static readonly ShaderTagId _ShaderTagDeferredDecal = new("DeferredDecal");
    public static readonly ShaderTagId _ShaderTagForwardDecal = new("ForwardDecal");
    public static readonly ShaderTagId _MotionVectors = new("MotionVectors");
}

/// <summary>The tags of shader passes that display a single surface property.</summary>
public static class RPDebugShaderTags
{
    public static readonly ShaderTagId _AlphaTest = new("AlphaTest");
    public static readonly ShaderTagId _Smoothness = new("Smoothness");
}

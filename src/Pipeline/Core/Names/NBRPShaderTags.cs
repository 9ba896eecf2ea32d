using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>The tags by which draws choose the passes of object shaders, and the values that those tags have.</summary>
public static class NBRPShaderTags
{
    public static readonly ShaderTagId _ShaderTagUniversalGBuffer = new("UniversalGBuffer");
    public static readonly ShaderTagId _ShaderTagUniversalGBufferPLS = new("UniversalGBufferPLS");
    public static readonly ShaderTagId _ShaderTagUniversalForwardOnly = new("UniversalForwardOnly");
    public static readonly ShaderTagId _ShaderTagSRPDefaultUnlit = new("SRPDefaultUnlit");
    public static readonly ShaderTagId _ShaderTagUniversalForward = new("UniversalForward");
    public static readonly ShaderTagId _TransparentRWDepth = new("UniversalForwardTransparentRWDepth");

    /// <summary>What is somewhere else in each frame, such as rain, of which the mean of several frames would show nothing.</summary>
    public static readonly ShaderTagId _Fleeting = new("Fleeting");
    public static readonly ShaderTagId _ShaderTagDeferredDecal = new("DeferredDecal");
    public static readonly ShaderTagId _ShaderTagForwardDecal = new("ForwardDecal");
    public static readonly ShaderTagId _MotionVectors = new("MotionVectors");
}

/// <summary>The passes of object shaders that show one property of the surface.</summary>
public static class RPDebugShaderTags
{
    public static readonly ShaderTagId _AlphaTest = new("AlphaTest");
    public static readonly ShaderTagId _Smoothness = new("Smoothness");
}

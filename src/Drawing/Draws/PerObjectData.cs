namespace Engine.Rendering;

/// <summary>What a draw of renderers wants to know of each object besides its place.</summary>
[Flags]
public enum PerObjectData
{
    None = 0,
    LightProbe = 1,
    ReflectionProbes = 2,
    Lightmaps = 8,
    LightData = 16,

    /// <summary>Draws only what moves by itself, with its place in the last frame.</summary>
    MotionVectors = 32,
    LightIndices = 64,
    OcclusionProbe = 256,
    ShadowMask = 1024,
}

namespace Engine.Rendering;

/// <summary>
/// Specifies the data that draws need for each object in addition to its transform. Only
/// <see cref="PerObjectData.MotionVectors"/> and <see cref="PerObjectData.LightIndices"/> have an effect.
/// </summary>
[Flags]
public enum PerObjectData
{
    None = 0,
    LightProbe = 1,
    ReflectionProbes = 2,
    Lightmaps = 8,
    LightData = 16,

    /// <summary>Only draws moving objects, with their transform in the previous frame.</summary>
    MotionVectors = 32,
    LightIndices = 64,
    OcclusionProbe = 256,
    ShadowMask = 1024,
}

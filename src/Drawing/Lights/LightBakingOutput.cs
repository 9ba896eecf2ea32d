namespace Engine.Rendering;

[ScriptApi]
public enum LightmapBakeType
{
    Mixed = 1,
    Baked = 2,
    Realtime = 4,
}

[ScriptApi]
public enum MixedLightingMode
{
    IndirectOnly = 0,
    Subtractive = 1,
    Shadowmask = 2,
}

/// <summary>The results of light baking for one light.</summary>
[ScriptApi]
[Stored]
public record struct LightBakingOutput()
{
    public bool isBaked;
    public LightmapBakeType lightmapBakeType = LightmapBakeType.Realtime;
    public MixedLightingMode mixedLightingMode;

    /// <summary>The channel of the shadow masks that contains this light, from 0 to 3, or -1 for none.</summary>
    public int occlusionMaskChannel = -1;
}

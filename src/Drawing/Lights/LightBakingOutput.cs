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

/// <summary>What a baking of the scene's light has recorded for one light.</summary>
[ScriptApi]
[Stored]
public record struct LightBakingOutput()
{
    public bool isBaked;
    public LightmapBakeType lightmapBakeType = LightmapBakeType.Realtime;
    public MixedLightingMode mixedLightingMode;

    /// <summary>The channel of the shadow masks that holds this light, 0 to 3; -1 for none.</summary>
    public int occlusionMaskChannel = -1;
}

namespace Engine;

/// <summary>Choices between the looks of the picture and its speed that hold for the whole program.</summary>
[ScriptApi]
public static class QualitySettings
{
    /// <summary>Each frame waits for this many refreshes of the display, 0 to 2; 0 does not wait.</summary>
    public static int vSyncCount
    {
        get;
        set
        {
            field = Math.Clamp(value, 0, 2);
            Screen.window?.SetSwapInterval(field);
        }
    }

    // Figures are always skinned by the processor, in every frame: kept for scripts that show these choices.
    public static bool gpuSkinning { get; set; }
    public static int skinInterval { get; set; }

    /// <summary>How many bones may move a vertex of a figure in a crowd.</summary>
    public static SkinWeights skinWeights { get; set; } = SkinWeights.FourBones;
}

[ScriptApi]
public enum SkinWeights
{
    OneBone = 1,
    TwoBones = 2,
    FourBones = 4,
}

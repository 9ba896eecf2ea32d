namespace Engine;

/// <summary>Settings for the whole program that trade image quality for speed.</summary>
[ScriptApi]
public static class QualitySettings
{
    /// <summary>
    /// Gets or sets the number of display refreshes that each frame waits for, from 0 to 2. 0 disables vertical synchronization.
    /// </summary>
    public static int vSyncCount
    {
        get;
        set
        {
            field = Math.Clamp(value, 0, 2);
            Screen.window?.SetSwapInterval(field);
        }
    }

    // These two properties have no effect, because characters are always skinned on the CPU in every frame. They exist for
    // scripts that show these settings.
    public static bool gpuSkinning { get; set; }
    public static int skinInterval { get; set; }

    /// <summary>
    /// Gets or sets the maximum number of bones per vertex for characters in a crowd. A change does not affect meshes that a
    /// crowd already uses.
    /// </summary>
    public static SkinWeights skinWeights { get; set; } = SkinWeights.FourBones;
}

[ScriptApi]
public enum SkinWeights
{
    OneBone = 1,
    TwoBones = 2,
    FourBones = 4,
}

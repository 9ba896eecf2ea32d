using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>The common parts of the bloom features that use a chain of progressively smaller textures.</summary>
static class BloomSettings
{
    public const int MaxLevels = 12;

    /// <summary>Gets the blended settings of the volumes that affect the current camera.</summary>
    public static Bloom Current => VolumeManager.stack.GetComponent<Bloom>();

    /// <summary>Gets or sets the bloom mode that the player has selected, or null to use the mode of the volumes.</summary>
    public static BloomMode? SelectedMode { get; set; }

    public static BloomMode Mode => SelectedMode ?? Current.mode.value;

    /// <summary>Returns whether bloom is enabled and uses the given mode.</summary>
    public static bool IsModeActive(BloomMode mode) => Mode == mode && Current.IsActive();

    /// <summary>
    /// Returns the number of textures in the chain. The first one has half the camera's size, and each further one half the size
    /// of the previous one.
    /// </summary>
    public static int CountLevels(CameraData camera, int skippedLevels, int maxLevels)
    {
        int size = Math.Max((int)camera.pixelWidth >> 1, (int)camera.pixelHeight >> 1);
        int levels = (int)MathF.Floor(MathF.Log2(Math.Max(size, 1)) - 1f);
        return Math.Clamp(levels - skippedLevels, 2, Math.Min(maxLevels, MaxLevels));
    }

    public static Vector4 GetParameters(Bloom bloom)
    {
        float threshold = Mathf.GammaToLinear(bloom.threshold.value);
        return new(0.05f + 0.9f * Mathf.Clamp01(bloom.scatter.value), bloom.clamp.value, threshold, threshold * 0.5f);
    }

    public static void SetMaterialProperties(Material material, Bloom bloom)
    {
        material.SetVector(ShaderPropertyID._Params, GetParameters(bloom));
        material.SetKeyword(NBRPShaderKeywords.BloomHQ, bloom.highQualityFiltering.value);
        material.DisableKeyword(NBRPShaderKeywords.UseRGBM);
    }

    public static string[] CreateNames(string name, int count)
    {
        var names = new string[count];
        for (int i = 0; i < count; i++)
            names[i] = name + i;
        return names;
    }
}

/// <summary>The textures of a pass, indexed by level.</summary>
[System.Runtime.CompilerServices.InlineArray(BloomSettings.MaxLevels)]
struct LevelHandles
{
    ResourceProxy first;
}

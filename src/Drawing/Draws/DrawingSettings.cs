using System.Runtime.CompilerServices;

namespace Engine.Rendering;

/// <summary>The settings for drawing renderers: shader passes, sorting and per-object data.</summary>
public struct DrawingSettings(ShaderTagId shaderPassName, SortingSettings sortingSettings)
{
    public const int MaxShaderPasses = 16;

    [InlineArray(MaxShaderPasses)]
    struct Tags
    {
        ShaderTagId first;
    }

    Tags tags = CreateTags(shaderPassName);

    public SortingSettings sortingSettings = sortingSettings;
    public PerObjectData perObjectData;

    /// <summary>
    /// Has no effect. To exclude a light from the light lists of the objects, call
    /// <see cref="CullingResults.SetLightIndexMap"/>.
    /// </summary>
    public int mainLightIndex = -1;
    public bool enableInstancing = true;

    /// <summary>
    /// A material that replaces the materials of the objects. Their own materials still determine whether they are drawn.
    /// </summary>
    public Material? overrideMaterial;
    public int overrideMaterialPassIndex;

    /// <summary>A material for objects whose own material has none of the passes.</summary>
    public Material? fallbackMaterial;

    /// <summary>
    /// Returns the "LightMode" tag of a pass to draw. A material that has several of the passes is drawn with each of them.
    /// </summary>
    public readonly ShaderTagId GetShaderPassName(int index) => tags[index];

    public void SetShaderPassName(int index, ShaderTagId shaderPassName) => tags[index] = shaderPassName;

    static Tags CreateTags(ShaderTagId tag)
    {
        Tags tags = default;
        tags[0] = tag;
        return tags;
    }
}

using System.Runtime.CompilerServices;

namespace Engine.Rendering;

/// <summary>How a draw of renderers goes about it: which passes of their materials, in which order, with which data.</summary>
public struct DrawingSettings(ShaderTagId shaderPassName, SortingSettings sortingSettings)
{
    public const int MaxShaderPasses = 16;

    [InlineArray(MaxShaderPasses)]
    struct Tags
    {
        ShaderTagId first;
    }

    Tags tags = FirstTag(shaderPassName);

    public SortingSettings sortingSettings = sortingSettings;
    public PerObjectData perObjectData;

    /// <summary>The visible light that objects get by other means than their own lists; -1 for none.</summary>
    public int mainLightIndex = -1;
    public bool enableInstancing = true;

    /// <summary>Draws everything in the place of the objects' own materials, which still decide what is drawn.</summary>
    public Material? overrideMaterial;
    public int overrideMaterialPassIndex;

    /// <summary>Draws objects whose material has none of the passes.</summary>
    public Material? fallbackMaterial;

    /// <summary>The "LightMode" values of the wanted passes; a material with several of them is drawn with each.</summary>
    public readonly ShaderTagId GetShaderPassName(int index) => tags[index];

    public void SetShaderPassName(int index, ShaderTagId shaderPassName) => tags[index] = shaderPassName;

    static Tags FirstTag(ShaderTagId tag)
    {
        Tags tags = default;
        tags[0] = tag;
        return tags;
    }
}

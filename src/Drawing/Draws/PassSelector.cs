using System.Runtime.InteropServices;

namespace Engine.Rendering;

/// <summary>A pass of a material, with the index of the render state that overrides its own.</summary>
readonly record struct SelectedPass(Material Material, int Pass, int StateIndex);

/// <summary>
/// Selects the passes to draw for each material: all whose "LightMode" tag is requested. The result is cached for the duration of
/// a draw call. A pass without the tag counts as "SRPDefaultUnlit".
/// </summary>
sealed class PassSelector
{
    static readonly int untaggedLightMode = Shader.TagToID("SRPDefaultUnlit");
    static int lastDrawNumber;

    readonly List<SelectedPass> selectedPasses = [];
    readonly List<(int first, int count)> materialRanges = [];
    DrawingSettings drawing;
    RenderQueueRange queues;
    RenderStates states;
    int drawNumber;

    public ReadOnlySpan<SelectedPass> All => CollectionsMarshal.AsSpan(selectedPasses);

    public void Begin(in DrawingSettings drawing, RenderQueueRange queues, in RenderStates states)
    {
        this.drawing = drawing;
        this.queues = queues;
        this.states = states;
        drawNumber = ++lastDrawNumber;
        selectedPasses.Clear();
        materialRanges.Clear();
    }

    /// <summary>
    /// Returns the range of a material's passes in <see cref="All"/>. It is empty if the material is not drawn.
    /// </summary>
    public (int first, int count) GetRange(Material material)
    {
        if (material.LastDrawNumber != drawNumber)
        {
            material.LastDrawNumber = drawNumber;
            material.PassRangeIndex = materialRanges.Count;
            int first = selectedPasses.Count;
            SelectPasses(material);
            materialRanges.Add((first, selectedPasses.Count - first));
        }
        return materialRanges[material.PassRangeIndex];
    }

    void SelectPasses(Material material)
    {
        if (!material.Exists() || !queues.Contains(material.renderQueue))
            return;
        int stateIndex = states.Find(material);
        int first = selectedPasses.Count;
        AddMatching(material, stateIndex);
        if (selectedPasses.Count > first)
        {
            if (!drawing.overrideMaterial.Exists())
                return;
            selectedPasses.RemoveRange(first, selectedPasses.Count - first);
            selectedPasses.Add(new(drawing.overrideMaterial, drawing.overrideMaterialPassIndex, stateIndex));
        }
        else if (drawing.fallbackMaterial.Exists())
        {
            AddMatching(drawing.fallbackMaterial, stateIndex);
            if (selectedPasses.Count == first)
                selectedPasses.Add(new(drawing.fallbackMaterial, 0, stateIndex));
        }
    }

    void AddMatching(Material material, int stateIndex)
    {
        ShaderPass[] passes = material.shader.Passes;
        for (int i = 0; i < DrawingSettings.MaxShaderPasses; i++)
        {
            int requestedTag = drawing.GetShaderPassName(i).id;
            if (requestedTag == 0)
                continue;
            for (int pass = 0; pass < passes.Length; pass++)
            {
                int tag = passes[pass].LightMode;
                if ((tag == 0 ? untaggedLightMode : tag) == requestedTag && material.IsPassEnabled(tag))
                    selectedPasses.Add(new(material, pass, stateIndex));
            }
        }
    }
}

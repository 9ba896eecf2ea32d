using System.Runtime.InteropServices;

namespace Engine.Rendering;

/// <summary>A pass of a material, with the index of the render state that overrides its own.</summary>
readonly record struct PassChoice(Material Material, int Pass, int State);

/// <summary>
/// Selects the passes to draw for each material: all whose "LightMode" tag is requested. The result is cached for the duration of
/// a draw call. A pass without the tag counts as "SRPDefaultUnlit".
/// </summary>
sealed class PassChoices
{
    static readonly int untagged = Shader.TagToID("SRPDefaultUnlit");
    static int draws;

    readonly List<PassChoice> choices = [];
    readonly List<(int first, int count)> byMaterial = [];
    DrawingSettings drawing;
    RenderQueueRange queues;
    RenderStates states;
    int draw;

    public ReadOnlySpan<PassChoice> All => CollectionsMarshal.AsSpan(choices);

    public void Begin(in DrawingSettings drawing, RenderQueueRange queues, in RenderStates states)
    {
        this.drawing = drawing;
        this.queues = queues;
        this.states = states;
        draw = ++draws;
        choices.Clear();
        byMaterial.Clear();
    }

    /// <summary>
    /// Returns the range of a material's passes in <see cref="All"/>. It is empty if the material is not drawn.
    /// </summary>
    public (int first, int count) Of(Material material)
    {
        if (material.LastDraw != draw)
        {
            material.LastDraw = draw;
            material.PlaceInDraw = byMaterial.Count;
            int first = choices.Count;
            Choose(material);
            byMaterial.Add((first, choices.Count - first));
        }
        return byMaterial[material.PlaceInDraw];
    }

    void Choose(Material material)
    {
        if (!material.Exists() || !queues.Contains(material.renderQueue))
            return;
        int state = states.Find(material);
        int first = choices.Count;
        AddMatching(material, state);
        if (choices.Count > first)
        {
            if (!drawing.overrideMaterial.Exists())
                return;
            choices.RemoveRange(first, choices.Count - first);
            choices.Add(new(drawing.overrideMaterial, drawing.overrideMaterialPassIndex, state));
        }
        else if (drawing.fallbackMaterial.Exists())
        {
            AddMatching(drawing.fallbackMaterial, state);
            if (choices.Count == first)
                choices.Add(new(drawing.fallbackMaterial, 0, state));
        }
    }

    void AddMatching(Material material, int state)
    {
        ShaderPass[] passes = material.shader.Passes;
        for (int i = 0; i < DrawingSettings.MaxShaderPasses; i++)
        {
            int wanted = drawing.GetShaderPassName(i).id;
            if (wanted == 0)
                continue;
            for (int pass = 0; pass < passes.Length; pass++)
            {
                int tag = passes[pass].LightMode;
                if ((tag == 0 ? untagged : tag) == wanted && material.IsPassEnabled(tag))
                    choices.Add(new(material, pass, state));
            }
        }
    }
}

using System.Runtime.InteropServices;

namespace Engine.Rendering;

/// <summary>One pass of one material that a draw of renderers uses.</summary>
readonly record struct PassChoice(Material Material, int Pass, int State);

/// <summary>
/// Finds out, once a draw for each material that turns up in it, with which passes its objects are drawn: all whose
/// "LightMode" is wanted. A pass without that tag counts as "SRPDefaultUnlit".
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

    /// <summary>The material's passes as a range of <see cref="All"/>; none when the draw leaves it out.</summary>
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

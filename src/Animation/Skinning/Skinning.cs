using System.Runtime.InteropServices;
using Engine.Rendering;

namespace Engine.Animation;

/// <summary>Transforms the vertices of all skinned meshes on all CPU cores, once per frame before rendering.</summary>
static class Skinning
{
    static readonly List<SkinnedMeshRenderer> renderers = [];
    static readonly List<SkinnedFigure> work = [];
    static readonly SharedWork shared = new(static place => work[place].Work());

    static Skinning()
    {
        Frame.Rendering.Add(Run, order: -100);
        CameraRendering.RenderingNow += Run;
    }

    public static void Add(SkinnedMeshRenderer renderer) => renderers.Add(renderer);

    public static void Remove(SkinnedMeshRenderer renderer) => renderers.Remove(renderer);

    static void Run()
    {
        foreach (var renderer in CollectionsMarshal.AsSpan(renderers))
            if (renderer.Exists() && renderer.Figure is { } figure && figure.Begin())
                work.Add(figure);
        shared.Do(work.Count);
        foreach (SkinnedFigure figure in work)
            figure.End();
        work.Clear();
    }
}

using System.Runtime.InteropServices;
using Engine.Rendering;

namespace Engine.Animation;

/// <summary>
/// Transforms the vertices of all skinned meshes on all CPU cores before cameras render. Meshes whose bones have not moved are
/// skipped.
/// </summary>
static class Skinning
{
    static readonly List<SkinnedMeshRenderer> renderers = [];
    static readonly List<SkinnedMesh> pending = [];
    static readonly ParallelRunner runner = new(static index => pending[index].TransformVertices());

    static Skinning()
    {
        Frame.Rendering.Add(Run, order: -100);
        CameraRendering.RenderingImmediately += Run;
    }

    public static void Add(SkinnedMeshRenderer renderer) => renderers.Add(renderer);

    public static void Remove(SkinnedMeshRenderer renderer) => renderers.Remove(renderer);

    static void Run()
    {
        foreach (var renderer in CollectionsMarshal.AsSpan(renderers))
            if (renderer.Exists() && renderer.SkinnedMesh is { } skinnedMesh && skinnedMesh.Begin())
                pending.Add(skinnedMesh);
        runner.Run(pending.Count);
        foreach (SkinnedMesh skinnedMesh in pending)
            skinnedMesh.UpdateBounds();
        pending.Clear();
    }
}

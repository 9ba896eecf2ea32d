using Engine;
using Engine.Rendering;

namespace VoskPallad;

// What crowds look like on a picture.
public sealed partial class AnimationInstanceMgr
{
    const int ColorPass = 0;
    const int ShadowPass = 1;

    public void RenderShadow(CommandBuffer cmd) => Render(cmd, true);

    /// <summary>Draws all figures of this frame, for any number of cameras and lights.</summary>
    public void Render(CommandBuffer cmd, bool isShadow)
    {
        if (isShadow && !drawShadow)
            return;
        ViewDetail seen = isShadow ? ViewDetail.Current.OfShadows : ViewDetail.Current;
        foreach (VertexCache cache in vertexCachePool.Values)
        foreach (MaterialBlock block in cache.instanceBlockList.Values)
            if (!isShadow || block.castsShadows)
                foreach (InstancePackages packages in block.packageList)
                    Draw(cmd, cache.mesh, packages, isShadow, seen);
    }

    static void Draw(CommandBuffer cmd, Mesh mesh, InstancePackages packages, bool isShadow, in ViewDetail seen)
    {
        Material?[] materials = isShadow ? packages.shadowMaterial : packages.material;
        for (int part = 0; part < Math.Min(mesh.subMeshCount, materials.Length); part++)
        {
            if (materials[part] is not { } material || !material.Exists())
                continue;
            foreach (InstanceBatch package in packages.filled)
                if (package.Count > 0)
                    cmd.DrawMeshInstanced(mesh, part, material, isShadow ? ShadowPass : ColorPass, package, seen);
        }
    }
}

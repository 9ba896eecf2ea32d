using Engine;
using Engine.Rendering;

namespace VoskPallad;

// The drawing of crowds.
public sealed partial class AnimationInstanceMgr
{
    const int ColorPass = 0;
    const int ShadowPass = 1;
    const int MotionPass = 3;

    static readonly int lightMode = Shader.TagToID("LightMode");
    static readonly int motionVectors = Shader.TagToID("MotionVectors");

    public void RenderShadow(CommandBuffer cmd) => Render(cmd, true);

    /// <summary>
    /// Draws the visible characters of this frame, or only their shadows. This can be called for several cameras and lights.
    /// </summary>
    public void Render(CommandBuffer cmd, bool isShadow)
    {
        if (!isShadow)
            Draw(cmd, ColorPass, ViewDetail.Current);
        else if (drawShadow)
            Draw(cmd, ShadowPass, ViewDetail.Current.ForShadows);
    }

    /// <summary>Draws the motion vectors of all characters.</summary>
    public void RenderMotion(CommandBuffer cmd) => Draw(cmd, MotionPass, ViewDetail.Current);

    void Draw(CommandBuffer cmd, int pass, in ViewDetail detail)
    {
        foreach (VertexCache cache in vertexCachePool.Values)
        foreach (MaterialBlock block in cache.instanceBlockList.Values)
            if (pass != ShadowPass || block.castsShadows)
                foreach (InstancePackages packages in block.packageList)
                    Draw(cmd, cache.mesh, packages, pass, detail);
    }

    static void Draw(CommandBuffer cmd, Mesh mesh, InstancePackages packages, int pass, in ViewDetail detail)
    {
        Material?[] materials = pass == ShadowPass ? packages.shadowMaterial : packages.material;
        for (int subMesh = 0; subMesh < Math.Min(mesh.subMeshCount, materials.Length); subMesh++)
        {
            if (
                materials[subMesh] is not { } material
                || !material.Exists()
                || pass == MotionPass && !HasMotionPass(material.shader)
            )
                continue;
            foreach (InstanceBatch package in packages.filledBatches)
                if (package.Count > 0)
                    cmd.DrawMeshInstanced(mesh, subMesh, material, pass, package, detail);
        }
    }

    /// <summary>
    /// Returns whether a shader has a pass for motion vectors at the index <see cref="MotionPass"/>. Other shaders for crowds
    /// may have no pass or a different one at this index.
    /// </summary>
    static bool HasMotionPass(Shader shader) =>
        shader.passCount > MotionPass && shader.FindPassTagValue(MotionPass, lightMode) == motionVectors;
}

using Engine;
using Engine.Rendering;

namespace VoskPallad;

// What crowds look like on a picture.
public sealed partial class AnimationInstanceMgr
{
    const int ColorPass = 0;
    const int ShadowPass = 1;
    const int MotionPass = 3;

    static readonly int lightMode = Shader.TagToID("LightMode");
    static readonly int motionVectors = Shader.TagToID("MotionVectors");

    public void RenderShadow(CommandBuffer cmd) => Render(cmd, true);

    /// <summary>Draws all figures of this frame, for any number of cameras and lights.</summary>
    public void Render(CommandBuffer cmd, bool isShadow)
    {
        if (!isShadow)
            Draw(cmd, ColorPass, ViewDetail.Current);
        else if (drawShadow)
            Draw(cmd, ShadowPass, ViewDetail.Current.OfShadows);
    }

    /// <summary>Draws how far they have gone since the last frame.</summary>
    public void RenderMotion(CommandBuffer cmd) => Draw(cmd, MotionPass, ViewDetail.Current);

    void Draw(CommandBuffer cmd, int pass, in ViewDetail seen)
    {
        foreach (VertexCache cache in vertexCachePool.Values)
        foreach (MaterialBlock block in cache.instanceBlockList.Values)
            if (pass != ShadowPass || block.castsShadows)
                foreach (InstancePackages packages in block.packageList)
                    Draw(cmd, cache.mesh, packages, pass, seen);
    }

    static void Draw(CommandBuffer cmd, Mesh mesh, InstancePackages packages, int pass, in ViewDetail seen)
    {
        Material?[] materials = pass == ShadowPass ? packages.shadowMaterial : packages.material;
        for (int part = 0; part < Math.Min(mesh.subMeshCount, materials.Length); part++)
        {
            if (materials[part] is not { } material || !material.Exists() || pass == MotionPass && !DrawsMotion(material.shader))
                continue;
            foreach (InstanceBatch package in packages.filled)
                if (package.Count > 0)
                    cmd.DrawMeshInstanced(mesh, part, material, pass, package, seen);
        }
    }

    /// <summary>Other shaders for crowds may have nothing but the first two passes, or something else in its place.</summary>
    static bool DrawsMotion(Shader shader) =>
        shader.passCount > MotionPass && shader.FindPassTagValue(MotionPass, lightMode) == motionVectors;
}

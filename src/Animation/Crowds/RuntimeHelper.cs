using Engine;

namespace VoskPallad;

public static class RuntimeHelper
{
    /// <summary>
    /// Merges the bones of several renderers without duplicates and returns them with their bind poses. If several renderers have
    /// the same bone, the bind pose of the last one is used. Baked poses contain the bones in this order.
    /// </summary>
    public static Transform[] MergeBone(SkinnedMeshRenderer[] renderers, List<Matrix4x4> bindPose)
    {
        var mergedBones = new List<Transform>();
        foreach (SkinnedMeshRenderer renderer in renderers)
        {
            Transform?[] bones = renderer.bones;
            Matrix4x4[] poses = renderer.sharedMesh.Exists() ? renderer.sharedMesh.bindposes : [];
            for (int i = 0; i < Math.Min(bones.Length, poses.Length); i++)
            {
                if (!bones[i].Exists())
                    continue;
                int index = mergedBones.IndexOf(bones[i]!);
                if (index >= 0)
                {
                    bindPose[index] = poses[i];
                    continue;
                }
                mergedBones.Add(bones[i]!);
                bindPose.Add(poses[i]);
            }
        }
        return [.. mergedBones];
    }
}

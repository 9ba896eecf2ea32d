using System.Security.Cryptography;
using Baking.Bricks;
using Engine;
using NimbraRenderer.GlobalSDF;

namespace SampleScene;

/// <summary>
/// Bricks are the same from build to build while neither their mesh nor the baker has changed. They are kept in a folder of their own, each
/// as the two files that belong to the sample.
/// </summary>
sealed class KeptBricks(string folder)
{
    /// <summary>Ten voxels a unit: the field has half as many at most.</summary>
    const float ResolutionScale = 0.5f;

    static readonly byte[] baker =
    [
        .. typeof(BrickBaker).Module.ModuleVersionId.ToByteArray(),
        .. typeof(GlobalSDFMeshSDFGenerate).Module.ModuleVersionId.ToByteArray(),
        .. BitConverter.GetBytes(ResolutionScale),
    ];

    readonly HashSet<string> inUse = [];

    /// <summary>The asset with the bricks of a mesh, and the file of their voxels.</summary>
    public (byte[] Asset, byte[] Voxels) Of(Mesh mesh, string voxelsPath)
    {
        string name = Convert.ToHexString(SHA256.HashData([.. baker, .. StoredFile.Write(mesh)]));
        var (asset, voxels) = (Path.Combine(folder, name + ".json"), Path.Combine(folder, name + ".bytes"));
        inUse.UnionWith([asset, voxels]);
        if (!File.Exists(asset))
        {
            Directory.CreateDirectory(folder);
            var (made, file) = BrickBaker.Bake(mesh, voxelsPath, ResolutionScale);
            File.WriteAllBytes(voxels, file);
            File.WriteAllBytes(asset, StoredFile.Write(made));
        }
        return (File.ReadAllBytes(asset), File.ReadAllBytes(voxels));
    }

    /// <summary>Removes what nobody has asked for.</summary>
    public void Clear()
    {
        foreach (string file in Directory.GetFiles(folder).Except(inUse))
            File.Delete(file);
    }
}

using System.Security.Cryptography;
using Baking.Bricks;
using Engine;
using NimbraRenderer.GlobalSDF;

namespace SampleScene;

/// <summary>
/// Caches the baked distance-field bricks of meshes between builds. They are valid until the mesh or the baker changes. The
/// cache has a separate directory, with the same two files for each mesh as the sample.
/// </summary>
sealed class KeptBricks(string folder)
{
    /// <summary>Results in ten voxels per unit. The global distance field has at most half of this resolution.</summary>
    const float ResolutionScale = 0.5f;

    static readonly byte[] baker =
    [
        .. typeof(BrickBaker).Module.ModuleVersionId.ToByteArray(),
        .. typeof(GlobalSDFMeshSDFGenerate).Module.ModuleVersionId.ToByteArray(),
        .. BitConverter.GetBytes(ResolutionScale),
    ];

    readonly HashSet<string> inUse = [];

    /// <summary>
    /// Returns the asset with the bricks of a mesh, and the file with their voxels. Bakes them if they are not cached.
    /// </summary>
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

    /// <summary>Removes the files that have not been requested since the start of the program.</summary>
    public void Clear()
    {
        foreach (string file in Directory.GetFiles(folder).Except(inUse))
            File.Delete(file);
    }
}

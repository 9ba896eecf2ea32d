using System.Security.Cryptography;
using Baking.Bricks;
using Engine;
using NimbraRenderer.GlobalSDF;

namespace SampleScene;

/// <summary>
/// Caches the baked distance-field bricks of meshes between builds. They are valid until the mesh or the baker changes. The
/// directory contains two files for each mesh: the asset with the bricks, and their voxels.
/// </summary>
sealed class BrickCache(string directory)
{
    /// <summary>
    /// The factor for the resolution of the bricks. It results in ten voxels per unit, about twice the default resolution of
    /// the global distance field near the camera.
    /// </summary>
    const float ResolutionScale = 0.5f;

    static readonly byte[] bakerVersion =
    [
        .. typeof(BrickBaker).Module.ModuleVersionId.ToByteArray(),
        .. typeof(GlobalSDFMeshSDFGenerate).Module.ModuleVersionId.ToByteArray(),
        .. BitConverter.GetBytes(ResolutionScale),
    ];

    readonly HashSet<string> usedFiles = [];

    /// <summary>
    /// Returns the asset with the bricks of a mesh, and the file with their voxels. Bakes them if they are not cached.
    /// </summary>
    public (byte[] Asset, byte[] Voxels) GetOrBake(Mesh mesh, string voxelsPath)
    {
        string name = Convert.ToHexString(SHA256.HashData([.. bakerVersion, .. StoredFile.Write(mesh)]));
        var (asset, voxels) = (Path.Combine(directory, name + ".json"), Path.Combine(directory, name + ".bytes"));
        usedFiles.UnionWith([asset, voxels]);
        if (!File.Exists(asset))
        {
            Directory.CreateDirectory(directory);
            var (brickAsset, voxelData) = BrickBaker.Bake(mesh, voxelsPath, ResolutionScale);
            File.WriteAllBytes(voxels, voxelData);
            File.WriteAllBytes(asset, StoredFile.Write(brickAsset));
        }
        return (File.ReadAllBytes(asset), File.ReadAllBytes(voxels));
    }

    /// <summary>Removes the files that have not been requested since the start of the program.</summary>
    public void DeleteUnused()
    {
        foreach (string file in Directory.GetFiles(directory).Except(usedFiles))
            File.Delete(file);
    }
}

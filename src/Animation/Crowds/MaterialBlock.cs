using Engine;
using Engine.Rendering;

namespace VoskPallad;

/// <summary>The materials of a renderer, one for each sub-mesh. Two sets with the same materials are equal.</summary>
public readonly struct MaterialSet(Material?[] materials) : IEquatable<MaterialSet>
{
    public readonly Material?[] materials = materials;

    public bool Equals(MaterialSet other) => materials.AsSpan().SequenceEqual(other.materials);

    public override bool Equals(object? other) => other is MaterialSet set && Equals(set);

    public override int GetHashCode()
    {
        var hash = new HashCode();
        foreach (Material? material in materials)
            hash.Add(material);
        return hash.ToHashCode();
    }
}

/// <summary>All characters with the same mesh and the same materials.</summary>
public sealed class MaterialBlock(MaterialSet source, bool castsShadows)
{
    /// <summary>The characters for each pose texture.</summary>
    public readonly List<InstancePackages> packageList = [];

    public bool castsShadows { get; } = castsShadows;

    public InstancePackages GetPackages(int texture, VertexCache cache)
    {
        while (packageList.Count <= texture)
        {
            var packages = new InstancePackages(Array.ConvertAll(source.materials, CrowdMaterial.Create), cache.BoundingRadius);
            CrowdMaterial.SetPoseTexture(packages.material, cache, packageList.Count);
            packageList.Add(packages);
        }
        return packageList[texture];
    }

    public void Free()
    {
        foreach (InstancePackages packages in packageList)
        foreach (Material? material in packages.material)
            Engine.Object.Destroy(material);
    }
}

/// <summary>Characters that share all drawing parameters, divided into batches of limited size.</summary>
/// <param name="boundingRadius">The maximum distance of a character's vertices from its position.</param>
public sealed class InstancePackages(Material?[] material, float boundingRadius)
{
    readonly List<InstanceBatch> packages = [];
    int current;

    public Material?[] material { get; } = material;

    /// <summary>Gets the materials for shadows. Usually, all sub-meshes share one material, which is faster.</summary>
    public Material?[] shadowMaterial { get; } = CrowdMaterial.ForShadows(material);

    public ReadOnlySpan<InstanceBatch> filledBatches =>
        System.Runtime.InteropServices.CollectionsMarshal.AsSpan(packages)[..(packages.Count == 0 ? 0 : current + 1)];

    public void Clear()
    {
        foreach (InstanceBatch package in filledBatches)
            package.Clear();
        current = 0;
    }

    /// <param name="previousMatrix">The matrix of the previous frame.</param>
    /// <param name="values">The values that the crowd shader calls frameIndex, preFrameIndex and transitionProgress.</param>
    public void Add(in Matrix4x4 worldMatrix, in Matrix4x4 previousMatrix, Vector4 values, int packageSize)
    {
        if (packages.Count > 0 && packages[current].IsFull)
            current++;
        if (current == packages.Count)
            packages.Add(new(packageSize, boundingRadius));
        packages[current].Add(worldMatrix, previousMatrix, values);
    }
}

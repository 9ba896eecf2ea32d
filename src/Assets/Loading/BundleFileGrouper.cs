using Engine;

namespace Ambrix.AssetBundles;

/// <summary>
/// The loaders of all bundles that one asset needs: its own and those that this one refers to, also for its other assets. They
/// live and die together.
/// </summary>
sealed class BundleFileGrouper
{
    readonly BundleFileLoader owner;
    readonly List<BundleFileLoader> dependencies;
    PatchManifest manifest = PatchManager.Instance._localPatchManifest;

    public BundleFileGrouper(string assetPath)
    {
        IBundleServices bundles = AssetSystem.Bundles;
        string own = bundles.GetAssetBundleName(assetPath);
        owner = AssetSystem.GetOrCreateBundleFileLoader(own);
        dependencies =
        [
            .. bundles
                .GetAllDependencies(assetPath)
                .Union(manifest.BundlesNeededBy(own))
                .Where(name => name != own)
                .Select(AssetSystem.GetOrCreateBundleFileLoader),
        ];
    }

    public string OwnerName => owner.BundleName;

    public IEnumerable<BundleFileLoader> Loaders => dependencies.Prepend(owner);

    /// <summary>The bundle that holds the asset; null when it could not be opened.</summary>
    public AssetBundle? OwnerAssetBundle => owner.CacheBundle;

    public IEnumerable<string> FailedDependencies =>
        dependencies.Where(loader => loader.States == ELoaderStates.Fail).Select(loader => loader.BundleName);

    public bool IsDone() => owner.IsDone() && dependencies.TrueForAll(static loader => loader.IsDone());

    /// <summary>Whether any of them has yet to be downloaded, for which the scripts are asked with the next update.</summary>
    public bool AreMissing() => Loaders.Any(loader => loader.IsMissing());

    /// <summary>Adds what the bundles refer to since the latest patch, for a load that still waits for them.</summary>
    public void FollowPatch()
    {
        if (manifest == PatchManager.Instance._localPatchManifest)
            return;
        manifest = PatchManager.Instance._localPatchManifest;
        var added = manifest
            .BundlesNeededBy(OwnerName)
            .Select(AssetSystem.GetOrCreateBundleFileLoader)
            .Except(dependencies)
            .ToList();
        added.ForEach(loader => loader.Reference());
        dependencies.AddRange(added);
    }

    public void WaitForAsyncComplete()
    {
        foreach (BundleFileLoader loader in Loaders)
        {
            if (!loader.IsDone())
                loader.WaitForAsyncComplete();
        }
    }

    public void Reference()
    {
        owner.Reference();
        foreach (BundleFileLoader loader in dependencies)
            loader.Reference();
    }

    public void Release()
    {
        owner.Release();
        foreach (BundleFileLoader loader in dependencies)
            loader.Release();
    }

    public void SetSceneBundle() => owner.SetSceneBundle();
}

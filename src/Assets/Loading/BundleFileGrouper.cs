using Engine;

namespace Ambrix.AssetBundles;

/// <summary>
/// The loaders of all bundles that an asset needs: the bundle that contains the asset, and all bundles on which any asset in
/// that bundle depends. They are referenced and released together.
/// </summary>
sealed class BundleFileGrouper
{
    readonly BundleFileLoader owner;
    readonly List<BundleFileLoader> dependencies;
    PatchManifest manifest = PatchManager.Instance._localPatchManifest;

    public BundleFileGrouper(string assetPath)
    {
        IBundleServices bundles = AssetSystem.Bundles;
        string ownerName = bundles.GetAssetBundleName(assetPath);
        owner = AssetSystem.GetOrCreateBundleFileLoader(ownerName);
        dependencies =
        [
            .. bundles
                .GetAllDependencies(assetPath)
                .Union(manifest.GetBundleDependencies(ownerName))
                .Where(name => name != ownerName)
                .Select(AssetSystem.GetOrCreateBundleFileLoader),
        ];
    }

    public string OwnerName => owner.BundleName;

    public IEnumerable<BundleFileLoader> Loaders => dependencies.Prepend(owner);

    /// <summary>Gets the bundle that contains the asset, or null if it is not open.</summary>
    public AssetBundle? OwnerAssetBundle => owner.CacheBundle;

    public IEnumerable<string> FailedDependencies =>
        dependencies.Where(loader => loader.States == ELoaderStates.Fail).Select(loader => loader.BundleName);

    public bool IsDone() => owner.IsDone() && dependencies.TrueForAll(static loader => loader.IsDone());

    /// <summary>
    /// Returns whether any of the bundles must still be downloaded. The next updates of the asset system ask scripts to
    /// download it.
    /// </summary>
    public bool NeedsDownload() => Loaders.Any(loader => loader.NeedsDownload());

    /// <summary>
    /// If a patch has replaced the manifest, adds the bundles that the asset needs according to the new manifest.
    /// </summary>
    public void AddNewDependencies()
    {
        if (manifest == PatchManager.Instance._localPatchManifest)
            return;
        manifest = PatchManager.Instance._localPatchManifest;
        var newLoaders = manifest
            .GetBundleDependencies(OwnerName)
            .Select(AssetSystem.GetOrCreateBundleFileLoader)
            .Except(dependencies)
            .ToList();
        newLoaders.ForEach(loader => loader.Reference());
        dependencies.AddRange(newLoaders);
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

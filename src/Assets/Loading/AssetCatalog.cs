using Engine;
using Object = Engine.Object;

namespace Ambrix.AssetBundles;

/// <summary>
/// Finds assets in the manifest for callers that load them by name only, such as <see cref="Resources"/>. These callers do not
/// release the assets. The bundles of an asset stay open while the asset or anything else from these bundles is in use, for
/// example through a copy of a template. Assets whose bundles are not downloaded yet do not exist. Other threads than the main
/// thread only find assets in open bundles.
/// </summary>
sealed class AssetCatalog : IAssetCatalog
{
    readonly Dictionary<(string Path, Type Type), AssetUsage> assetsInUse = [];

    /// <summary>
    /// Returns whether the manifest contains an asset with this path. Returns false on all threads except the main thread.
    /// </summary>
    static bool IsListed(string path) => IsAvailable && AssetSystem.Bundles.GetAssetBundleName(path) != "";

    static bool IsAvailable => MainThread.IsCurrent && !AssetSystem.SimulationOnEditor;

    public IEnumerable<string> GetPaths(string name) => AssetSystem.GetPaths(name);

    public Object? Resolve(string path, Type type) =>
        IsAvailable
        && AssetSystem.TryGetLoader(AssetSystem.Bundles.GetAssetBundleName(path))?.CacheBundle is IAssetResolver bundle
            ? bundle.Resolve(path, type)
            : null;

    public bool TryLoad(string path, Type type, out Object? asset)
    {
        bool isListed = IsListed(path);
        asset = isListed ? FindInUse(path, type) ?? Load(path, type) : null;
        return isListed;
    }

    Object? Load(string path, Type type)
    {
        var bundles = new BundleFileGrouper(path);
        if (bundles.NeedsDownload())
            return null;
        bundles.Reference();
        try
        {
            bundles.WaitForAsyncComplete();
            return bundles.OwnerAssetBundle?.LoadAsset(path, type) is { } asset ? Keep(path, type, asset, bundles) : null;
        }
        finally
        {
            bundles.Release();
        }
    }

    /// <summary>
    /// Keeps the bundles of an asset open while the asset is in use. If another asset with the same path is in use, for example
    /// from before a patch, that asset is returned.
    /// </summary>
    public Object Keep(string path, Type type, Object asset, BundleFileGrouper bundles)
    {
        if (FindInUse(path, type) is { } existing)
            return existing;
        bundles.Reference();
        if (assetsInUse.Remove((path, type), out var previous))
            previous.Release();
        assetsInUse.Add((path, type), new(asset, bundles));
        return asset;
    }

    public bool IsDownloading(string path) => IsListed(path) && new BundleFileGrouper(path).NeedsDownload();

    /// <summary>Releases the bundles of assets that are no longer in use.</summary>
    public void ReleaseUnused()
    {
        foreach (var (key, usage) in assetsInUse)
            if (usage.ReleaseUnused())
                assetsInUse.Remove(key);
    }

    /// <summary>Adds the references to the bundles of all assets in use again, after the reference counts were reset.</summary>
    public void ReGroupRef()
    {
        foreach (AssetUsage usage in assetsInUse.Values)
            usage.Reference();
    }

    public void Clear() => assetsInUse.Clear();

    Object? FindInUse(string path, Type type) => assetsInUse.GetValueOrDefault((path, type))?.Find();

    sealed class AssetUsage(Object asset, BundleFileGrouper bundles)
    {
        readonly WeakReference<Object> asset = new(asset);
        readonly List<BundleFileLoader> loaders = [.. bundles.Loaders];

        public Object? Find() => asset.TryGetTarget(out var target) && target.Exists() ? target : null;

        public void Reference() => loaders.ForEach(loader => loader.Reference());

        public void Release() => loaders.ForEach(loader => loader.Release());

        /// <summary>
        /// Releases the bundles from which nothing is needed any more. Does nothing while the asset itself is in use. Returns
        /// whether all bundles were released.
        /// </summary>
        public bool ReleaseUnused()
        {
            if (Find() is not null)
                return false;
            // A bundle that stays open needs the bundles to which it refers.
            var requiredBundles = loaders
                .Where(loader => loader.CacheBundle?.IsInUse == true)
                .SelectMany(loader =>
                    PatchManager.Instance._localPatchManifest.GetBundleDependencies(loader.BundleName).Append(loader.BundleName)
                )
                .ToHashSet();
            foreach (BundleFileLoader loader in loaders.FindAll(loader => !requiredBundles.Contains(loader.BundleName)))
            {
                loader.Release();
                loaders.Remove(loader);
            }
            return loaders.Count == 0;
        }
    }
}

using Engine;
using Object = Engine.Object;

namespace Ambrix.AssetBundles;

/// <summary>
/// Finds assets in the manifest for callers that load them by name only, such as <see cref="Resources"/>. These callers do not
/// release the assets. The bundles of an asset stay open while the asset is in use, or while anything else from them is, for
/// example by the copy of a template. Assets whose bundles are not downloaded yet do not exist. Other threads than the main
/// thread only find assets in open bundles.
/// </summary>
sealed class AssetCatalogue : IAssetCatalogue
{
    readonly Dictionary<(string Path, Type Type), Use> uses = [];

    /// <summary>Returns whether the manifest contains an asset with this path.</summary>
    static bool Lists(string path) => IsOfUse && AssetSystem.Bundles.GetAssetBundleName(path) != "";

    static bool IsOfUse => MainThread.IsCurrent && !AssetSystem.SimulationOnEditor;

    public IEnumerable<string> PathsOf(string name) => AssetSystem.PathsOf(name);

    public Object? Resolve(string path, Type type) =>
        IsOfUse && AssetSystem.TryGetLoader(AssetSystem.Bundles.GetAssetBundleName(path))?.CacheBundle is IAssetResolver bundle
            ? bundle.Resolve(path, type)
            : null;

    public bool TryLoad(string path, Type type, out Object? asset)
    {
        bool isListed = Lists(path);
        asset = isListed ? Known(path, type) ?? Load(path, type) : null;
        return isListed;
    }

    Object? Load(string path, Type type)
    {
        var bundles = new BundleFileGrouper(path);
        if (bundles.AreMissing())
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
    /// from before a patch, that one is returned.
    /// </summary>
    public Object Keep(string path, Type type, Object asset, BundleFileGrouper bundles)
    {
        if (Known(path, type) is { } known)
            return known;
        bundles.Reference();
        if (uses.Remove((path, type), out var former))
            former.Release();
        uses.Add((path, type), new(asset, bundles));
        return asset;
    }

    public bool IsComing(string path) => Lists(path) && new BundleFileGrouper(path).AreMissing();

    /// <summary>Releases the bundles of assets that are no longer in use.</summary>
    public void ReleaseUnused()
    {
        foreach (var (key, use) in uses)
            if (use.ReleaseUnused())
                uses.Remove(key);
    }

    /// <summary>Adds the references to all bundles again after the reference counts were reset.</summary>
    public void ReGroupRef()
    {
        foreach (Use use in uses.Values)
            use.Reference();
    }

    public void Clear() => uses.Clear();

    Object? Known(string path, Type type) => uses.GetValueOrDefault((path, type))?.Find();

    sealed class Use(Object asset, BundleFileGrouper bundles)
    {
        readonly WeakReference<Object> asset = new(asset);
        readonly List<BundleFileLoader> needed = [.. bundles.Loaders];

        public Object? Find() => asset.TryGetTarget(out var found) && found.Exists() ? found : null;

        public void Reference() => needed.ForEach(loader => loader.Reference());

        public void Release() => needed.ForEach(loader => loader.Release());

        /// <summary>Releases the bundles from which nothing is in use. Returns whether all bundles were released.</summary>
        public bool ReleaseUnused()
        {
            if (Find() is not null)
                return false;
            // A bundle that stays open needs the bundles to which it refers.
            var staying = needed
                .Where(loader => loader.CacheBundle?.IsInUse == true)
                .SelectMany(loader =>
                    PatchManager.Instance._localPatchManifest.BundlesNeededBy(loader.BundleName).Append(loader.BundleName)
                )
                .ToHashSet();
            foreach (BundleFileLoader loader in needed.FindAll(loader => !staying.Contains(loader.BundleName)))
            {
                loader.Release();
                needed.Remove(loader);
            }
            return needed.Count == 0;
        }
    }
}

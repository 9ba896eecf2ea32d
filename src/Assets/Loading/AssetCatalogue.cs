using Engine;
using Object = Engine.Object;

namespace Ambrix.AssetBundles;

/// <summary>
/// Answers by the manifest who asks for an asset by its name alone, as <see cref="Resources"/> does. Nobody gives such an asset back:
/// its bundles count as needed for as long as somebody refers to it or, as the copy of a template does, to what came with it. Until they
/// are downloaded there is no such asset. Other threads than the main one get what is open.
/// </summary>
sealed class AssetCatalogue : IAssetCatalogue
{
    readonly Dictionary<(string Path, Type Type), Use> uses = [];

    /// <summary>Whether the manifest says where the asset at a path lies.</summary>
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
    /// Counts the bundles of an asset as needed for as long as somebody refers to it. If there is another one of the path, which somebody
    /// has had since before a patch, that is the answer.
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

    /// <summary>Gives up the bundles of assets that nobody refers to any more.</summary>
    public void ReleaseUnused()
    {
        foreach (var (key, use) in uses)
            if (use.ReleaseUnused())
                uses.Remove(key);
    }

    /// <summary>Counts all once more among those who need their bundles.</summary>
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

        /// <summary>Gives up the bundles of which nobody needs anything any more; true when those were the last ones.</summary>
        public bool ReleaseUnused()
        {
            if (Find() is not null)
                return false;
            // A bundle that stays open is of use only together with those that it refers to.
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

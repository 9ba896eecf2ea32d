using Engine;
using ScriptHost;
using Object = Engine.Object;

namespace Ambrix.AssetBundles;

/// <summary>
/// Loads assets and scenes out of bundles, for scripts and game alike. Every load answers a handle that must be released;
/// one asset is loaded once, however often it is asked for. <see cref="UpdatePoll"/> moves everything on, once a frame.
/// Bundles that nobody needs stay open until <see cref="UnloadUnusedAssets"/>. Main thread only.
/// </summary>
[ScriptApi]
public static partial class AssetSystem
{
    const int LeastLoadingCount = 3;

    /// <summary>The names of shaders are their paths below this folder.</summary>
    const string ShaderRoot = "shaders";

    static readonly OrderedDictionary<string, BundleFileLoader> loaders = new(1000);
    static readonly OrderedDictionary<ProviderKey, AssetProviderBase> providers = new(1000);
    static bool isInitialized;

    /// <summary>The number of the latest call for a scene, and of the latest one whose scene has taken the place of all others.</summary>
    static long latestTurn,
        latestReplacement;

    /// <summary>The folder that a path is looked for in first.</summary>
    public static string LocationRoot { get; set; } = "Assets/Package";

    /// <summary>The folder that a path is looked for in next.</summary>
    public static string FormalRoot { get; set; } = "Assets/Content";

    /// <summary>Loads do not use bundles, and so never end. Scripts switch this off before their first load.</summary>
    public static bool SimulationOnEditor { get; internal set; } = true;

    /// <summary>How many bundles are opened at a time.</summary>
    public static int RuntimeMaxLoadingCount { get; private set; }

    /// <summary>For scripts; bundles are opened without it.</summary>
    public static IDecryptServices? DecryptServices { get; private set; }

    public static IBundleServices? BundleServices { get; private set; }

    internal static AssetCatalogue Catalogue { get; } = new();

    internal static IBundleServices Bundles =>
        BundleServices ?? throw new InvalidOperationException("AssetSystem is not initialized");

    /// <summary>Closes all bundles and forgets everything, the handles included. Who has an asset keeps it.</summary>
    public static void Dispose()
    {
        if (HotFix.Replaces(644))
            return;
        foreach (BundleFileLoader loader in loaders.Values)
            loader.Close(destroyAssets: false);
        Resources.UseCatalogue(null);
        Catalogue.Clear();
        shaderBundles.Clear();
        // Scenes that are being opened still finish.
        foreach (AssetProviderBase provider in providers.Values)
            provider.Callback = null;
        providers.Clear();
        loaders.Clear();
        isInitialized = false;
    }

    /// <summary>The file that holds a bundle.</summary>
    public static string GetLocation(string name, bool isBuildin)
    {
        if (HotFix.Replaces(647, out string result, name, isBuildin))
            return result;
        return isBuildin ? AssetPathHelper.MakeStreamingLoadPath(name + ".ab") : AssetPathHelper.GetPatchVFSPath();
    }

    public static void Initialize(string locationRoot, int runtimeMaxLoadingCount)
    {
        if (HotFix.Replaces(648, locationRoot, runtimeMaxLoadingCount))
            return;
        if (isInitialized)
            throw new InvalidOperationException("AssetSystem is already initialized");
        if (runtimeMaxLoadingCount < LeastLoadingCount)
        {
            Debug.LogError("AssetSystem RuntimeMaxLoadingCount minimum is 3");
            runtimeMaxLoadingCount = LeastLoadingCount;
        }
        Debug.Log($"StartAssetSytem Init {locationRoot} {runtimeMaxLoadingCount}");
        isInitialized = true;
        LocationRoot = AssetPathHelper.GetRegularPath(locationRoot);
        RuntimeMaxLoadingCount = runtimeMaxLoadingCount;
        BundleServices = PatchManager.Instance;
        DecryptServices = null;
        Resources.UseCatalogue(Catalogue);
    }

    /// <summary>Ends the simulation, whatever the argument says.</summary>
    public static void SetResourceSimulation(bool inEditor)
    {
        if (HotFix.Replaces(649, inEditor))
            return;
        SimulationOnEditor = false;
    }

    /// <summary>
    /// Moves the bundles on that are to be opened: the first ones, as many as may be unfinished at a time. Those that are
    /// being downloaded do not count, because they can take any time.
    /// </summary>
    public static void UpdateLoader()
    {
        if (HotFix.Replaces(650))
            return;
        int unfinished = 0;
        for (int i = 0; i < loaders.Count; i++)
        {
            BundleFileLoader loader = loaders.GetAt(i).Value;
            if (unfinished < RuntimeMaxLoadingCount)
                loader.Update();
            if (!loader.IsDone() && !loader.IsDownloading)
                unfinished++;
        }
    }

    /// <summary>Moves all loads on and drops those that are done and not needed.</summary>
    public static void UpdateProvider()
    {
        if (HotFix.Replaces(651))
            return;
        for (int i = providers.Count - 1; i >= 0; i--)
        {
            // Whoever is told that a load is done may load and unload others.
            if (i >= providers.Count)
                continue;
            AssetProviderBase provider = providers.GetAt(i).Value;
            provider.Update();
            if (provider.CanDestroy() && i < providers.Count && providers.GetAt(i).Value == provider)
                RemoveProvider(i);
        }
    }

    public static void UpdateDestroyScene()
    {
        if (HotFix.Replaces(652))
            return;
    }

    /// <summary>The asset system's part of a frame.</summary>
    public static void UpdatePoll()
    {
        if (HotFix.Replaces(653))
            return;
        UpdateLoader();
        UpdateProvider();
    }

    /// <summary>Closes the bundles that nobody needs and destroys what was loaded from them.</summary>
    public static void UnloadUnusedAssets()
    {
        if (HotFix.Replaces(654))
            return;
        Catalogue.ReleaseUnused();
        for (int i = loaders.Count - 1; i >= 0; i--)
        {
            BundleFileLoader loader = loaders.GetAt(i).Value;
            if (!loader.CanDestroy())
                continue;
            loader.Destroy(checkFatal: true);
            loaders.RemoveAt(i);
        }
    }

    /// <summary>The path below one of the roots, where there is such an asset; otherwise the path itself.</summary>
    public static string GetAssetRealPatah(string path)
    {
        if (HotFix.Replaces(655, out string result, path))
            return result;
        return PathsOf(path).FirstOrDefault(CheckAssetPathIsValid) ?? path;
    }

    /// <summary>The paths that a name can mean, the first one before the others.</summary>
    internal static IEnumerable<string> PathsOf(string name)
    {
        yield return $"{LocationRoot}/{name}";
        yield return $"{FormalRoot}/{name}";
        yield return name;
        yield return $"{ShaderRoot}/{name}";
    }

    public static bool CheckSceneIsValid(string scenePath)
    {
        if (HotFix.Replaces(656, out bool result, scenePath))
            return result;
        return CheckAssetPathIsValid($"{LocationRoot}/{scenePath}") || CheckAssetPathIsValid($"{FormalRoot}/{scenePath}");
    }

    /// <summary>Whether a bundle holds an asset at this path, whose end may be left out.</summary>
    public static bool CheckAssetPathIsValid(string assetPath)
    {
        if (HotFix.Replaces(657, out bool result, assetPath))
            return result;
        return !SimulationOnEditor && !string.IsNullOrEmpty(Bundles.GetAssetBundleName(assetPath));
    }

    /// <summary>Loads a scene, beside the open ones or in their place.</summary>
    public static AssetOperationHandle LoadSceneAsync(string scenePath, bool add)
    {
        if (HotFix.Replaces(658, out AssetOperationHandle result, scenePath, add))
            return result;
        string path = GetAssetRealPatah(scenePath);
        var key = new ProviderKey(path, Type: null, IsAll: false);
        // Whoever loads a scene that was given back in this frame, has been unloaded or is about to be, wants it anew.
        if (
            providers.TryGetValue(key, out var provider)
            && (provider.CanDestroy() || provider is AssetSceneProvider scene && (scene.IsOver || IsBeingReplaced(scene)))
        )
        {
            RemoveProvider(providers.IndexOf(key));
            provider = null;
        }
        long turn = ++latestTurn;
        if (provider is AssetSceneProvider known && !known.TryServe(turn, add))
        {
            // Whoever has its handle keeps it until he gives it back.
            providers.Remove(key);
            providers.Add(key with { Replaced = turn }, known);
            provider = null;
        }
        if (provider is null)
        {
            provider = SimulationOnEditor ? new EditorSceneProvider(path, add) : new AssetSceneProvider(path, add, turn);
            providers.Add(key, provider);
        }
        provider.Reference();
        return provider.Handle;
    }

    /// <summary>
    /// Whether all scenes that were asked for before this one have begun to open: one that replaces the others must not take along what is to
    /// stand beside it. A scene that is being downloaded holds up nobody.
    /// </summary>
    internal static bool IsItsTurn(AssetSceneProvider scene) =>
        providers
            .Values.OfType<AssetSceneProvider>()
            .All(other => other.Turn >= scene.Turn || other.States >= EAssetStates.Checking || other.IsDownloading);

    /// <summary>
    /// Whether a scene that was asked for later has replaced all others. Without its download, the earlier scene would have opened before and
    /// would be closed by now.
    /// </summary>
    internal static bool IsOvertaken(AssetSceneProvider scene) =>
        scene.Turn < latestReplacement || scene.Endings != SceneManager.Endings;

    /// <summary>Whether a scene that was asked for after a call is about to replace all others.</summary>
    internal static bool IsReplacedAfter(long turn) =>
        providers
            .Values.OfType<AssetSceneProvider>()
            .Any(other =>
                other.Turn > turn && other is { IsDone: false, IsDownloading: false, ReplacesOthers: true, RefCount: > 0 }
            );

    /// <summary>Records that the scene of a call has replaced all others, or was the only one already.</summary>
    internal static void NoteReplacement(long turn) => latestReplacement = Math.Max(latestReplacement, turn);

    /// <summary>Whether the scene is open and another one is about to replace it.</summary>
    static bool IsBeingReplaced(AssetSceneProvider scene) =>
        scene.IsDone && (SceneManager.IsReplacing || IsReplacedAfter(turn: 0));

    public static AssetOperationHandle LoadAssetAsync(string assetPath, Type assetType)
    {
        if (HotFix.Replaces(659, out AssetOperationHandle result, assetPath, assetType))
            return result;
        return Load(assetPath, assetType, isAll: false);
    }

    /// <summary>Loads an asset before the call returns.</summary>
    public static AssetOperationHandle LoadAssetSync(string assetPath, Type assetType)
    {
        if (HotFix.Replaces(660, out AssetOperationHandle result, assetPath, assetType))
            return result;
        AssetOperationHandle handle = LoadAssetAsync(assetPath, assetType);
        try
        {
            handle.WaitForAsyncComplete();
        }
        catch
        {
            handle.Release();
            throw;
        }
        return handle;
    }

    /// <summary>Loads an asset before the call returns and answers it. Its handle is never released.</summary>
    public static Object? LoadAssetSyncWithObj(string assetPath, Type assetType, bool DontDestroyOnLoad)
    {
        if (HotFix.Replaces(661, out Object? result, assetPath, assetType, DontDestroyOnLoad))
            return result;
        AssetOperationHandle handle = LoadAssetSync(assetPath, assetType);
        handle.DontDestroyOnLoad = DontDestroyOnLoad;
        return handle.AssetObject;
    }

    /// <summary>Loads all assets of a type from the bundle that holds the one at the path.</summary>
    public static AssetOperationHandle LoadAllAssetsAsync(string assetPath, Type assetType)
    {
        if (HotFix.Replaces(662, out AssetOperationHandle result, assetPath, assetType))
            return result;
        return Load(assetPath, assetType, isAll: true);
    }

    /// <summary>
    /// Gives up every load that is done, released or not, but for those that are to be kept. The next
    /// <see cref="UnloadUnusedAssets"/> closes their bundles.
    /// </summary>
    public static void ForceUnloadAllAssets()
    {
        if (HotFix.Replaces(663))
            return;
        for (int i = providers.Count - 1; i >= 0; i--)
        {
            if (providers.GetAt(i).Value is { IsDone: true, DontDestroyOnLoad: false })
                RemoveProvider(i);
        }
        foreach (BundleFileLoader loader in loaders.Values)
            loader.ResetRef();
        foreach (AssetProviderBase provider in providers.Values)
            provider.ReGroupRef();
        Catalogue.ReGroupRef();
    }

    /// <summary>Frees all assets that nobody refers to any more.</summary>
    public static void ForcePalladUnLoadUnunsed()
    {
        if (HotFix.Replaces(664))
            return;
        Resources.UnloadUnusedAssets();
    }

    /// <summary>The first load of a path, or null.</summary>
    public static AssetProviderBase? TryGetProvider(string assetPath)
    {
        if (HotFix.Replaces(665, out AssetProviderBase? result, assetPath))
            return result;
        return providers.FirstOrDefault(provider => provider.Key.Path == assetPath).Value;
    }

    public static BundleFileLoader GetOrCreateBundleFileLoader(string name)
    {
        if (HotFix.Replaces(666, out BundleFileLoader result, name))
            return result;
        if (!loaders.TryGetValue(name, out var loader))
            loaders.Add(name, loader = new(name));
        return loader;
    }

    public static BundleFileLoader? TryGetLoader(string bundleName)
    {
        if (HotFix.Replaces(667, out BundleFileLoader? result, bundleName))
            return result;
        return loaders.GetValueOrDefault(bundleName);
    }

    /// <summary>All bundles that are open or to be opened, in the order in which they were first needed.</summary>
    public static BundleFileLoader[] GetAllLoaders()
    {
        if (HotFix.Replaces(668, out BundleFileLoader[] result))
            return result;
        return [.. loaders.Values];
    }

    public static int GetLoaderCount()
    {
        if (HotFix.Replaces(669, out int result))
            return result;
        return loaders.Count;
    }

    /// <summary>All loads, in the order in which they began.</summary>
    public static AssetProviderBase[] GetAllProvider()
    {
        if (HotFix.Replaces(670, out AssetProviderBase[] result))
            return result;
        return [.. providers.Values];
    }

    static AssetOperationHandle Load(string assetPath, Type assetType, bool isAll)
    {
        string path = GetAssetRealPatah(assetPath);
        var key = new ProviderKey(path, assetType, isAll);
        if (!providers.TryGetValue(key, out var provider))
        {
            provider =
                SimulationOnEditor ? new AssetDatabaseProvider(path, assetType)
                : !isAll && FindUnlisted(path, assetType) is { } asset ? new OpenAssetProvider(path, asset)
                : new AssetBundleProvider(path, assetType, isAll);
            providers.Add(key, provider);
        }
        provider.Reference();
        return provider.Handle;
    }

    /// <summary>The asset of a name that the manifest does not know.</summary>
    static Object? FindUnlisted(string name, Type type) =>
        CheckAssetPathIsValid(name)
            ? null
            : PathsOf(name).Select(path => Resources.FindOpen(path, type)).FirstOrDefault(asset => asset is not null);

    static void RemoveProvider(int index)
    {
        AssetProviderBase provider = providers.GetAt(index).Value;
        providers.RemoveAt(index);
        provider.Destory();
    }

    /// <summary>
    /// A path can be loaded as several types, and as one asset or all of its bundle. Scenes have no type. One that was loaded anew while it
    /// stood there has the number of that call.
    /// </summary>
    readonly record struct ProviderKey(string Path, Type? Type, bool IsAll, long Replaced = 0);
}

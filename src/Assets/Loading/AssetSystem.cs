using Engine;
using ScriptHost;
using Object = Engine.Object;

namespace Ambrix.AssetBundles;

/// <summary>
/// Loads assets and scenes from bundles. Each load returns a handle that must be released. An asset is loaded only once, no
/// matter how often it is requested. <see cref="UpdatePoll"/> continues all loads once per frame. Unused bundles stay open until
/// <see cref="UnloadUnusedAssets"/> is called. Main thread only.
/// </summary>
[ScriptApi]
public static partial class AssetSystem
{
    const int MinLoadingCount = 3;

    /// <summary>The folder to which the names of shaders are relative.</summary>
    const string ShaderRoot = "shaders";

    static readonly OrderedDictionary<string, BundleFileLoader> loaders = new(1000);
    static readonly OrderedDictionary<ProviderKey, AssetProviderBase> providers = new(1000);
    static bool isInitialized;

    /// <summary>
    /// The number of the latest request for a scene, and the number of the latest request whose scene has replaced all others.
    /// </summary>
    static long lastRequestId,
        lastReplacementId;

    /// <summary>Gets or sets the folder in which paths are searched first.</summary>
    public static string LocationRoot { get; set; } = "Assets/Package";

    /// <summary>Gets or sets the folder that is searched after <see cref="LocationRoot"/>.</summary>
    public static string FormalRoot { get; set; } = "Assets/Content";

    /// <summary>
    /// Gets whether loads do not use bundles and therefore never complete. Scripts end this simulation before their first load.
    /// </summary>
    public static bool SimulationOnEditor { get; internal set; } = true;

    /// <summary>Gets the maximum number of bundles that are opened at the same time.</summary>
    public static int RuntimeMaxLoadingCount { get; private set; }

    /// <summary>Gets the decryption service, which is null: bundles are opened without it.</summary>
    public static IDecryptServices? DecryptServices { get; private set; }

    public static IBundleServices? BundleServices { get; private set; }

    internal static AssetCatalog Catalog { get; } = new();

    internal static IBundleServices Bundles =>
        BundleServices ?? throw new InvalidOperationException("AssetSystem is not initialized");

    /// <summary>
    /// Closes all bundles and discards all loads without invoking their callbacks. Assets that are in use stay available.
    /// </summary>
    public static void Dispose()
    {
        if (HotFix.Replaces(644))
            return;
        foreach (BundleFileLoader loader in loaders.Values)
            loader.Close(destroyAssets: false);
        Resources.SetCatalog(null);
        Catalog.Clear();
        shaderBundles.Clear();
        // Scenes that are being opened are still completed, but must not invoke their callbacks.
        foreach (AssetProviderBase provider in providers.Values)
            provider.Callback = null;
        providers.Clear();
        loaders.Clear();
        isInitialized = false;
    }

    /// <summary>
    /// Returns the path of the separate file for a bundle that comes with the application. If <paramref name="isBuildin"/> is
    /// false, returns the path of the store with the downloaded content.
    /// </summary>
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
        if (runtimeMaxLoadingCount < MinLoadingCount)
        {
            Debug.LogError("AssetSystem RuntimeMaxLoadingCount minimum is 3");
            runtimeMaxLoadingCount = MinLoadingCount;
        }
        Debug.Log($"StartAssetSytem Init {locationRoot} {runtimeMaxLoadingCount}");
        isInitialized = true;
        LocationRoot = AssetPathHelper.GetRegularPath(locationRoot);
        RuntimeMaxLoadingCount = runtimeMaxLoadingCount;
        BundleServices = PatchManager.Instance;
        DecryptServices = null;
        Resources.SetCatalog(Catalog);
    }

    /// <summary>Sets <see cref="SimulationOnEditor"/> to false, regardless of the argument.</summary>
    public static void SetResourceSimulation(bool inEditor)
    {
        if (HotFix.Replaces(649, inEditor))
            return;
        SimulationOnEditor = false;
    }

    /// <summary>
    /// Continues to open the first bundles in the queue, up to <see cref="RuntimeMaxLoadingCount"/>. Bundles that are being
    /// downloaded do not count, because a download can take any time.
    /// </summary>
    public static void UpdateLoader()
    {
        if (HotFix.Replaces(650))
            return;
        int activeCount = 0;
        for (int i = 0; i < loaders.Count; i++)
        {
            BundleFileLoader loader = loaders.GetAt(i).Value;
            if (activeCount < RuntimeMaxLoadingCount)
                loader.Update();
            if (!loader.IsDone() && !loader.IsDownloading)
                activeCount++;
        }
    }

    /// <summary>Continues all loads and removes those that are done and released.</summary>
    public static void UpdateProvider()
    {
        if (HotFix.Replaces(651))
            return;
        for (int i = providers.Count - 1; i >= 0; i--)
        {
            // A callback of a completed load may load and unload other assets.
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

    /// <summary>Continues all bundles and loads. The client calls this method once per frame.</summary>
    public static void UpdatePoll()
    {
        if (HotFix.Replaces(653))
            return;
        UpdateLoader();
        UpdateProvider();
    }

    /// <summary>Closes all unused bundles and destroys everything that was loaded from them.</summary>
    public static void UnloadUnusedAssets()
    {
        if (HotFix.Replaces(654))
            return;
        Catalog.ReleaseUnused();
        for (int i = loaders.Count - 1; i >= 0; i--)
        {
            BundleFileLoader loader = loaders.GetAt(i).Value;
            if (!loader.CanDestroy())
                continue;
            loader.Destroy(checkFatal: true);
            loaders.RemoveAt(i);
        }
    }

    /// <summary>
    /// Returns the path of an asset including its root folder, or the unchanged path if there is no such asset.
    /// </summary>
    public static string GetAssetRealPatah(string path)
    {
        if (HotFix.Replaces(655, out string result, path))
            return result;
        return GetPaths(path).FirstOrDefault(CheckAssetPathIsValid) ?? path;
    }

    /// <summary>Returns the paths to which a name can refer, in the order in which they are searched.</summary>
    internal static IEnumerable<string> GetPaths(string name)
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

    /// <summary>
    /// Returns whether a bundle contains an asset with this path. The file extension can be omitted. Returns false while
    /// <see cref="SimulationOnEditor"/> is true.
    /// </summary>
    public static bool CheckAssetPathIsValid(string assetPath)
    {
        if (HotFix.Replaces(657, out bool result, assetPath))
            return result;
        return !SimulationOnEditor && !string.IsNullOrEmpty(Bundles.GetAssetBundleName(assetPath));
    }

    /// <summary>
    /// Loads a scene. If <paramref name="add"/> is true, the scene is added to the open ones. Otherwise it replaces them.
    /// </summary>
    public static AssetOperationHandle LoadSceneAsync(string scenePath, bool add)
    {
        if (HotFix.Replaces(658, out AssetOperationHandle result, scenePath, add))
            return result;
        string path = GetAssetRealPatah(scenePath);
        var key = new ProviderKey(path, Type: null, IsAll: false);
        // Load the scene again if its last load was released in this frame, or if the scene was or will be unloaded.
        if (
            providers.TryGetValue(key, out var provider)
            && (provider.CanDestroy() || provider is AssetSceneProvider scene && (scene.IsClosed || IsBeingReplaced(scene)))
        )
        {
            RemoveProvider(providers.IndexOf(key));
            provider = null;
        }
        long requestId = ++lastRequestId;
        if (provider is AssetSceneProvider existing && !existing.TryReuse(requestId, add))
        {
            // Callers with the previous handle can use it until they release it.
            providers.Remove(key);
            providers.Add(key with { ReplacingRequestId = requestId }, existing);
            provider = null;
        }
        if (provider is null)
        {
            provider = SimulationOnEditor ? new EditorSceneProvider(path, add) : new AssetSceneProvider(path, add, requestId);
            providers.Add(key, provider);
        }
        provider.Reference();
        return provider.Handle;
    }

    /// <summary>
    /// Returns whether all scenes that were requested before this one have started to open. Otherwise an earlier scene that
    /// replaces all others could remove this one. Scenes that are being downloaded are not considered.
    /// </summary>
    internal static bool CanOpenNow(AssetSceneProvider scene) =>
        providers
            .Values.OfType<AssetSceneProvider>()
            .All(other => other.RequestId >= scene.RequestId || other.States >= EAssetStates.Checking || other.IsDownloading);

    /// <summary>
    /// Returns whether all scenes were replaced or unloaded after the given scene was requested. Without its long download, the
    /// given scene would have opened earlier and would be closed by now.
    /// </summary>
    internal static bool IsObsolete(AssetSceneProvider scene) =>
        scene.RequestId < lastReplacementId || scene.SceneChangeCount != SceneManager.UnloadAllCount;

    /// <summary>
    /// Returns whether a scene that was requested later than the request with this number is about to replace all others.
    /// </summary>
    internal static bool WillBeReplacedAfter(long requestId) =>
        providers
            .Values.OfType<AssetSceneProvider>()
            .Any(other =>
                other.RequestId > requestId
                && other is { IsDone: false, IsDownloading: false, ReplacesOthers: true, RefCount: > 0 }
            );

    /// <summary>Records that the scene of a request has replaced all others, or was already the only one.</summary>
    internal static void RecordReplacement(long requestId) => lastReplacementId = Math.Max(lastReplacementId, requestId);

    /// <summary>Returns whether the scene is open and another one is about to replace it.</summary>
    static bool IsBeingReplaced(AssetSceneProvider scene) =>
        scene.IsDone && (SceneManager.IsReplacing || WillBeReplacedAfter(requestId: 0));

    public static AssetOperationHandle LoadAssetAsync(string assetPath, Type assetType)
    {
        if (HotFix.Replaces(659, out AssetOperationHandle result, assetPath, assetType))
            return result;
        return Load(assetPath, assetType, isAll: false);
    }

    /// <summary>Loads an asset before the method returns.</summary>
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

    /// <summary>Loads an asset before the method returns, and returns the asset. Its handle is never released.</summary>
    public static Object? LoadAssetSyncWithObj(string assetPath, Type assetType, bool DontDestroyOnLoad)
    {
        if (HotFix.Replaces(661, out Object? result, assetPath, assetType, DontDestroyOnLoad))
            return result;
        AssetOperationHandle handle = LoadAssetSync(assetPath, assetType);
        handle.DontDestroyOnLoad = DontDestroyOnLoad;
        return handle.AssetObject;
    }

    /// <summary>Loads all assets of a type from the bundle that contains the asset at the path.</summary>
    public static AssetOperationHandle LoadAllAssetsAsync(string assetPath, Type assetType)
    {
        if (HotFix.Replaces(662, out AssetOperationHandle result, assetPath, assetType))
            return result;
        return Load(assetPath, assetType, isAll: true);
    }

    /// <summary>
    /// Discards all completed loads, even if they were not released, except for those with
    /// <see cref="AssetOperationHandle.DontDestroyOnLoad"/>. The next <see cref="UnloadUnusedAssets"/> closes their bundles.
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
        Catalog.ReGroupRef();
    }

    /// <summary>Destroys all assets that are not in use.</summary>
    public static void ForcePalladUnLoadUnunsed()
    {
        if (HotFix.Replaces(664))
            return;
        Resources.UnloadUnusedAssets();
    }

    /// <summary>Returns the first load of a path, or null.</summary>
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

    /// <summary>
    /// Returns the loaders of all bundles, including those that could not be opened, in the order in which the bundles were
    /// first needed.
    /// </summary>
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

    /// <summary>Returns all loads, including completed ones that were not released yet.</summary>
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

    /// <summary>
    /// Returns the asset with a name from the open bundles if the manifest does not contain it. Otherwise returns null.
    /// </summary>
    static Object? FindUnlisted(string name, Type type) =>
        CheckAssetPathIsValid(name)
            ? null
            : GetPaths(name).Select(path => Resources.FindOpen(path, type)).FirstOrDefault(asset => asset is not null);

    static void RemoveProvider(int index)
    {
        AssetProviderBase provider = providers.GetAt(index).Value;
        providers.RemoveAt(index);
        provider.Destory();
    }

    /// <summary>
    /// Identifies a load. A path can be loaded as several types, and as a single asset or as all assets of its bundle. Scenes
    /// have no type. If a scene is requested again and its existing load cannot be reused, the existing load gets the number of
    /// the new request as <see cref="ReplacingRequestId"/>, so that the new load can use the original key.
    /// </summary>
    readonly record struct ProviderKey(string Path, Type? Type, bool IsAll, long ReplacingRequestId = 0);
}

using Ambrix.AssetBundles;

namespace Engine;

/// <summary>
/// Assets and scenes that are packed into one file. While the bundle is open, its assets can be loaded by their paths, and assets
/// in other bundles can refer to them. Texts can be loaded on any thread, everything else only on the main thread.
/// </summary>
[ScriptApi]
public sealed class AssetBundle : Object, IAssetResolver
{
    readonly BundleContent content;
    bool isRegistered;

    AssetBundle(BundleContent content) => this.content = content;

    /// <summary>
    /// Gets whether any asset that was loaded from the bundle is still in use, or was until the last garbage collection.
    /// </summary>
    internal bool IsInUse => content.LoadedAssets.ExistingAssets.Count > 0;

    IEnumerable<BundleEntry> Assets => content.Entries.Values.Where(entry => !SceneFile.IsScene(entry.Path));

    /// <summary>
    /// Opens the bundle that starts at an offset of a file, which may contain more than the bundle. The file stays open until
    /// the bundle is closed. Returns null if there is no valid bundle.
    /// </summary>
    public static AssetBundle? LoadFromFile(string path, ulong offset = 0) => Open(BundleContent.Open(path, offset), path);

    /// <summary>Opens a bundle in the background. Reading the result before the operation is done waits for it.</summary>
    public static AssetBundleCreateRequest LoadFromFileAsync(string path, ulong offset = 0)
    {
        var content = BundleContent.Open(path, offset);
        return new(() => Open(content, path));
    }

    public static AssetBundle? LoadFromMemory(byte[] bytes) => Open(new(bytes), "memory");

    /// <summary>
    /// Returns an asset by its path, or by its file name without folder and extension. Returns null if the bundle contains no
    /// such asset of the type.
    /// </summary>
    public Object? LoadAsset(string name, Type type) => Load(Find(name), type).FirstOrDefault();

    public T? LoadAsset<T>(string name)
        where T : Object => (T?)LoadAsset(name, typeof(T));

    public AssetBundleRequest LoadAssetAsync(string name, Type type) => new(this, Find(name), type, isAll: false);

    /// <summary>Returns all assets of a type, in the order in which they were packed.</summary>
    public Object[] LoadAllAssets(Type type) => [.. Load(Assets, type)];

    public AssetBundleRequest LoadAllAssetsAsync(Type type) => new(this, Assets, type, isAll: true);

    /// <summary>
    /// Closes the bundle. If <paramref name="unloadAllLoadedObjects"/> is false, the assets that were loaded so far stay
    /// available while they are in use. Otherwise they are destroyed when no other object has the bundle open any more, except
    /// for those that another object has kept.
    /// </summary>
    public void Unload(bool unloadAllLoadedObjects)
    {
        MainThread.Check();
        Resources.RemoveResolver(this);
        if (this.Exists())
            content.Close(destroyAssets: unloadAllLoadedObjects);
        DestroyImmediate(this);
    }

    Object? IAssetResolver.Resolve(string path, Type type) => Load(FindByPath(path), type).FirstOrDefault();

    SceneFile? IAssetResolver.FindScene(string name) =>
        content
            .EntriesByName[name]
            .Where(entry => SceneFile.IsScene(entry.Path))
            .Select(entry => TryLoad(entry, () => new SceneFile(entry.Path, Read(entry))))
            .FirstOrDefault(scene => scene is not null);

    /// <summary>Loads the assets of a type from the given files. Files without such an asset are skipped.</summary>
    /// <param name="contents">The bytes of files that were already read.</param>
    internal IEnumerable<Object> Load(IEnumerable<BundleEntry> files, Type type, Dictionary<BundleEntry, byte[]>? contents = null)
    {
        foreach (BundleEntry entry in files)
        {
            var asset = TryLoad(
                entry,
                () => content.LoadedAssets.Get(entry.Path, type, _ => contents?.GetValueOrDefault(entry) ?? Read(entry))
            );
            if (asset is not null)
                yield return asset;
        }
    }

    internal byte[] Read(BundleEntry entry) => content.Read(entry);

    /// <summary>
    /// Registers the bundle with <see cref="Resources"/>, so that other assets can refer to its assets by path.
    /// </summary>
    internal void Register()
    {
        if (isRegistered || !this.Exists())
            return;
        isRegistered = true;
        Resources.AddResolver(this);
    }

    IEnumerable<BundleEntry> Find(string name) =>
        content.Entries.TryGetValue(name, out BundleEntry entry)
            ? [entry]
            : AssetSystem.GetPaths(name).SelectMany(FindByPath).Union(content.EntriesByName[name]);

    /// <summary>Returns the file at a path. For a path without extension, returns the files with any extension.</summary>
    IEnumerable<BundleEntry> FindByPath(string path) =>
        content.Entries.TryGetValue(path, out BundleEntry entry)
            ? [entry]
            : content.EntriesByName[Path.GetFileName(path)].Where(other => Path.ChangeExtension(other.Path, null) == path);

    /// <summary>Calls a function that loads a file. Returns null and logs the error if it throws an exception.</summary>
    static T? TryLoad<T>(BundleEntry file, Func<T?> load)
        where T : class
    {
        try
        {
            return load();
        }
        catch (Exception e)
        {
            Debug.LogError($"{file.Path} cannot be loaded: {e.Message}");
            return null;
        }
    }

    static AssetBundle? Open(BundleContent content, string description)
    {
        try
        {
            _ = content.Entries;
            var bundle = new AssetBundle(content);
            if (MainThread.IsCurrent)
                bundle.Register();
            else
                MainThread.Post(bundle.Register);
            return bundle;
        }
        catch (Exception e) when (e is IOException or InvalidDataException or ArgumentException or FormatException)
        {
            Debug.LogError($"{description}: {e.Message}");
            content.Close(destroyAssets: false);
            return null;
        }
    }
}

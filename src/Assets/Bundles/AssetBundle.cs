using Ambrix.AssetBundles;

namespace Engine;

/// <summary>
/// Assets and scenes packed into one file. While the bundle is open they can be found by their paths like those of any
/// other place, so that assets of other bundles can refer to them. Texts can be read on every thread, everything else on the
/// main thread.
/// </summary>
[ScriptApi]
public sealed class AssetBundle : Object, IAssetResolver
{
    readonly BundleContent content;
    bool isRegistered;

    AssetBundle(BundleContent content) => this.content = content;

    /// <summary>Somebody refers to an asset that came from it, or did until a moment ago.</summary>
    internal bool IsInUse => content.Loaded.Alive.Count > 0;

    IEnumerable<BundleEntry> Assets => content.Entries.Values.Where(entry => !SceneFile.IsScene(entry.Path));

    /// <summary>
    /// Opens the bundle that starts at an offset of a file, which may hold more, and goes on reading from there. The answer
    /// is null when there is none.
    /// </summary>
    public static AssetBundle? LoadFromFile(string path, ulong offset = 0) => Open(BundleContent.At(path, offset), path);

    /// <summary>The same in the background. Reading the result earlier waits for it.</summary>
    public static AssetBundleCreateRequest LoadFromFileAsync(string path, ulong offset = 0)
    {
        var content = BundleContent.At(path, offset);
        return new(() => Open(content, path));
    }

    public static AssetBundle? LoadFromMemory(byte[] bytes) => Open(new(bytes), "memory");

    /// <summary>
    /// The asset of a type at a path of the bundle, or with a file name, given without folder and ending; null when there is
    /// none.
    /// </summary>
    public Object? LoadAsset(string name, Type type) => Load(Find(name), type).FirstOrDefault();

    public T? LoadAsset<T>(string name)
        where T : Object => (T?)LoadAsset(name, typeof(T));

    public AssetBundleRequest LoadAssetAsync(string name, Type type) => new(this, Find(name), type, all: false);

    /// <summary>All assets of a type, in the order in which they were packed.</summary>
    public Object[] LoadAllAssets(Type type) => [.. Load(Assets, type)];

    public AssetBundleRequest LoadAllAssetsAsync(Type type) => new(this, Assets, type, all: true);

    /// <summary>
    /// Closes the bundle. The assets that came from it are destroyed with it, or stay with those who have them. While somebody
    /// else has the same bundle open, they stay in any case.
    /// </summary>
    public void Unload(bool unloadAllLoadedObjects)
    {
        MainThread.Check();
        Resources.RemoveResolver(this);
        if (this.Exists())
            content.Close(destroyAssets: unloadAllLoadedObjects);
        DestroyImmediate(this);
    }

    Object? IAssetResolver.Resolve(string path, Type type) => Load(AtPath(path), type).FirstOrDefault();

    SceneFile? IAssetResolver.FindScene(string name) =>
        content
            .EntriesByName[name]
            .Where(entry => SceneFile.IsScene(entry.Path))
            .Select(entry => Try(entry, () => new SceneFile(entry.Path, Read(entry))))
            .FirstOrDefault(scene => scene is not null);

    /// <summary>Makes the assets of a type from those files that hold one.</summary>
    /// <param name="contents">The bytes of the files that were read before.</param>
    internal IEnumerable<Object> Load(IEnumerable<BundleEntry> files, Type type, Dictionary<BundleEntry, byte[]>? contents = null)
    {
        foreach (BundleEntry file in files)
        {
            var asset = Try(
                file,
                () => content.Loaded.Get(file.Path, type, _ => contents?.GetValueOrDefault(file) ?? Read(file))
            );
            if (asset is not null)
                yield return asset;
        }
    }

    internal byte[] Read(BundleEntry entry) => content.Read(entry);

    /// <summary>Lets others find the bundle's assets.</summary>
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
            : AssetSystem.PathsOf(name).SelectMany(AtPath).Union(content.EntriesByName[name]);

    /// <summary>As everywhere, the end of the file's name may be left out.</summary>
    IEnumerable<BundleEntry> AtPath(string path) =>
        content.Entries.TryGetValue(path, out BundleEntry entry)
            ? [entry]
            : content.EntriesByName[Path.GetFileName(path)].Where(other => Path.ChangeExtension(other.Path, null) == path);

    /// <summary>A faulty file is named in the log and holds nothing.</summary>
    static T? Try<T>(BundleEntry file, Func<T?> load)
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

    static AssetBundle? Open(BundleContent content, string place)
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
            Debug.LogError($"{place}: {e.Message}");
            content.Close(destroyAssets: false);
            return null;
        }
    }
}

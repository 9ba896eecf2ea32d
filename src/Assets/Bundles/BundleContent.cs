using TamberEngine.Native;

namespace Engine;

/// <summary>
/// The files in a bundle and the assets that were loaded from them. All objects that open the same bundle of a file share this
/// object, so each asset is loaded only once, and stores know which of their blocks are being read. The file is opened when it
/// is first needed. The object can be used on any thread.
/// </summary>
sealed class BundleContent
{
    static readonly Dictionary<(string File, long Offset), BundleContent> openBundles = [];

    readonly (string File, long Offset)? location;
    readonly Lazy<BundleIndex> index;
    readonly HashSet<Object> assetsToKeep = [];
    int userCount = 1;

    public BundleContent(byte[] memory) => index = new(() => new(new BundleData(memory)));

    BundleContent((string File, long Offset) location)
    {
        this.location = location;
        index = new(() =>
        {
            NativeFile file = NativeFile.Open(location.File, Mode.Read) ?? throw new IOException("the file cannot be opened");
            return new(new BundleData(file, location.Offset));
        });
    }

    public AssetCache LoadedAssets { get; } = new();

    /// <summary>Gets the files in the bundle by their paths. Throws an exception if there is no valid bundle.</summary>
    public Dictionary<string, BundleEntry> Entries => index.Value.ByPath;

    /// <summary>Gets the files in the bundle by their names without folder and extension.</summary>
    public ILookup<string, BundleEntry> EntriesByName => index.Value.ByName;

    /// <summary>Gets whether the file that contains the bundle was deleted or replaced.</summary>
    bool IsReplaced => index is { IsValueCreated: true, Value.Data.IsDeleted: true };

    /// <summary>
    /// Returns the content of the bundle at an offset of a file. The caller must release it with <see cref="Close"/>.
    /// </summary>
    public static BundleContent Open(string path, ulong offset)
    {
        var location = (NativeFile.GetFullPath(path), (long)offset);
        lock (openBundles)
        {
            if (!openBundles.TryGetValue(location, out var content) || content.IsReplaced)
                return openBundles[location] = new(location);
            content.userCount++;
            return content;
        }
    }

    /// <summary>
    /// Returns whether a bundle at an offset of a file is in use, or any bundle in the file if no offset is given.
    /// </summary>
    public static bool IsOpen(string file, long? offset = null)
    {
        lock (openBundles)
            return offset is { } knownOffset
                ? openBundles.ContainsKey((file, knownOffset))
                : openBundles.Keys.Any(location => location.File == file);
    }

    public byte[] Read(BundleEntry entry) => index.Value.Data.Read(entry.Offset, entry.Length);

    /// <summary>
    /// Releases the content. The last user closes the file, and destroys the assets that no user wanted to keep.
    /// </summary>
    public void Close(bool destroyAssets)
    {
        var assets = LoadedAssets.ExistingAssets;
        lock (openBundles)
        {
            if (!destroyAssets)
                assetsToKeep.UnionWith(assets);
            if (--userCount > 0)
                return;
            if (location is { } openLocation && openBundles.GetValueOrDefault(openLocation) == this)
                openBundles.Remove(openLocation);
        }
        if (index.IsValueCreated)
            index.Value.Data.Dispose();
        foreach (var asset in assets.Where(asset => !assetsToKeep.Contains(asset)))
            Object.Destroy(asset);
    }

    sealed class BundleIndex
    {
        public BundleIndex(BundleData data)
        {
            Data = data;
            try
            {
                ByPath = BundleFile.ReadEntries(data).ToDictionary(entry => entry.Path);
            }
            catch
            {
                data.Dispose();
                throw;
            }
            ByName = ByPath.Values.ToLookup(entry => Path.GetFileNameWithoutExtension(entry.Path));
        }

        public BundleData Data { get; }
        public Dictionary<string, BundleEntry> ByPath { get; }
        public ILookup<string, BundleEntry> ByName { get; }
    }
}

using TamberEngine.Native;

namespace Engine;

/// <summary>
/// The files in a bundle and the assets that were loaded from them. All users of the same bundle share this object, so each asset
/// is loaded only once, and stores know which of their blocks are being read. The file is opened when it is first needed. The
/// object can be used on any thread.
/// </summary>
sealed class BundleContent
{
    static readonly Dictionary<(string File, long Offset), BundleContent> open = [];

    readonly (string File, long Offset)? place;
    readonly Lazy<Files> files;
    readonly HashSet<Object> kept = [];
    int users = 1;

    public BundleContent(byte[] memory) => files = new(() => new(new BundleBytes(memory)));

    BundleContent((string File, long Offset) place)
    {
        this.place = place;
        files = new(() =>
        {
            NativeFile file = NativeFile.Open(place.File, Mode.Read) ?? throw new IOException("the file cannot be opened");
            return new(new BundleBytes(file, place.Offset));
        });
    }

    public LoadedAssets Loaded { get; } = new();

    /// <summary>Gets the files by their paths. Throws an exception if there is no valid bundle.</summary>
    public Dictionary<string, BundleEntry> Entries => files.Value.ByPath;

    /// <summary>Gets the files by their names without folder and extension.</summary>
    public ILookup<string, BundleEntry> EntriesByName => files.Value.ByName;

    /// <summary>Gets whether the file was deleted or replaced by another one.</summary>
    bool IsReplaced => files is { IsValueCreated: true, Value.Bytes.IsDeleted: true };

    /// <summary>
    /// Returns the content of the bundle at an offset of a file. The caller must release it with <see cref="Close"/>.
    /// </summary>
    public static BundleContent At(string path, ulong offset)
    {
        var place = (NativeFile.FullPath(path), (long)offset);
        lock (open)
        {
            if (!open.TryGetValue(place, out var content) || content.IsReplaced)
                return open[place] = new(place);
            content.users++;
            return content;
        }
    }

    /// <summary>
    /// Returns whether a bundle at an offset of a file is in use, or any bundle in the file if no offset is given.
    /// </summary>
    public static bool IsOpen(string file, long? offset = null)
    {
        lock (open)
            return offset is { } known ? open.ContainsKey((file, known)) : open.Keys.Any(place => place.File == file);
    }

    public byte[] Read(BundleEntry entry) => files.Value.Bytes.Read(entry.Offset, entry.Length);

    /// <summary>
    /// Releases the content. The last user closes the file, and destroys the assets that no user wanted to keep.
    /// </summary>
    public void Close(bool destroyAssets)
    {
        var assets = Loaded.Alive;
        lock (open)
        {
            if (!destroyAssets)
                kept.UnionWith(assets);
            if (--users > 0)
                return;
            if (place is { } taken && open.GetValueOrDefault(taken) == this)
                open.Remove(taken);
        }
        if (files.IsValueCreated)
            files.Value.Bytes.Dispose();
        foreach (var asset in assets.Where(asset => !kept.Contains(asset)))
            Object.Destroy(asset);
    }

    sealed class Files
    {
        public Files(BundleBytes bytes)
        {
            Bytes = bytes;
            try
            {
                ByPath = BundleFile.ReadEntries(bytes).ToDictionary(entry => entry.Path);
            }
            catch
            {
                bytes.Dispose();
                throw;
            }
            ByName = ByPath.Values.ToLookup(entry => Path.GetFileNameWithoutExtension(entry.Path));
        }

        public BundleBytes Bytes { get; }
        public Dictionary<string, BundleEntry> ByPath { get; }
        public ILookup<string, BundleEntry> ByName { get; }
    }
}

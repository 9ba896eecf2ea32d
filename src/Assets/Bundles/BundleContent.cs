using TamberEngine.Native;

namespace Engine;

/// <summary>
/// The files in a bundle and the assets that came out of them. Whoever opens the same place of the same file shares this: an asset
/// is one object for everybody, and a store sees which of its blocks are read. The place is taken when it is asked for; the file
/// is opened when the first one needs it. Any thread may use it.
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

    /// <summary>By their paths. Asking throws when there is no whole bundle.</summary>
    public Dictionary<string, BundleEntry> Entries => files.Value.ByPath;

    /// <summary>The same by their names without folder and ending.</summary>
    public ILookup<string, BundleEntry> EntriesByName => files.Value.ByName;

    /// <summary>Another file has the name now.</summary>
    bool IsReplaced => files is { IsValueCreated: true, Value.Bytes.IsDeleted: true };

    /// <summary>Takes a place, which must be given back by <see cref="Close"/>.</summary>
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

    /// <summary>Whether somebody has taken a place of a file, or any place of it.</summary>
    public static bool IsOpen(string file, long? offset = null)
    {
        lock (open)
            return offset is { } known ? open.ContainsKey((file, known)) : open.Keys.Any(place => place.File == file);
    }

    public byte[] Read(BundleEntry entry) => files.Value.Bytes.Read(entry.Offset, entry.Length);

    /// <summary>Gives the place back. The last one who does so destroys the assets that nobody wanted to keep.</summary>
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

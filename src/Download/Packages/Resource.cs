namespace Kaldor;

/// <summary>A file of a package as this machine knows it.</summary>
sealed class Resource
{
    volatile bool isHere;

    Resource(int index, PackageFile file, string savePath, FileSource? source)
    {
        Source = source;
        Index = index;
        Path = file.path;
        SavePath = savePath;
        Md5 = file.md5.ToLowerInvariant();
        Size = file.size;
        Labels = file.labels;
        StoreName = file.store;
    }

    public int Index { get; }

    /// <summary>As it stands in the list.</summary>
    public string Path { get; }

    /// <summary>The path below the package's folder.</summary>
    public string SavePath { get; }
    public string Md5 { get; }
    public long Size { get; }
    public IReadOnlyList<string> Labels { get; }
    public string StoreName { get; }

    /// <summary>Where it is to be had; null when it is known from an earlier list only.</summary>
    public FileSource? Source { get; }

    /// <summary>It came with the application.</summary>
    public bool IsShipped { get; set; }

    /// <summary>The latest list does not have it any more.</summary>
    public bool IsGone { get; init; }

    /// <summary>The whole file was on this machine when somebody last looked.</summary>
    public bool IsHere
    {
        get => isHere;
        set => isHere = value;
    }

    /// <summary>Who is fetching it now.</summary>
    public Fetch? Fetch { get; set; }

    /// <summary>What the last fetch has left, for the next one to go on from.</summary>
    public long PartBytes { get; set; }

    public long ReceivedBytes => IsHere ? Size : Fetch?.Received ?? PartBytes;

    /// <summary>Reads an entry, which comes from outside: nothing in it may lead out of the package's folder.</summary>
    /// <param name="list">The address of the list.</param>
    /// <param name="hosts">Other hosts that have the same.</param>
    public static Resource Read(int index, PackageFile file, Uri? list, IReadOnlyList<string> hosts)
    {
        if (file.size < 0 || file.md5.Length != 32 || !file.md5.All(char.IsAsciiHexDigit))
            throw PackageList.Unusable(KaldorKvexErrorCode.kKvexHeaderError, $"Size or MD5 of \"{file.path}\" cannot be true.");
        string savePath =
            SafePath.Below(file.path)
            ?? throw PackageList.Unusable(
                KaldorKvexErrorCode.kKvexHeaderError,
                $"The path \"{file.path}\" does not stay below the folder."
            );
        if (list is null)
            return new(index, file, savePath, null);
        var address = new Uri(list, string.Join('/', savePath.Split('/').Select(Uri.EscapeDataString)));
        var source = new FileSource(address)
        {
            Backups = FileSource.OnHosts(address, hosts),
            Md5 = file.md5.ToLowerInvariant(),
            Size = file.size,
        };
        return new(index, file, savePath, source);
    }

    /// <summary>Whether another list says nothing new about the file.</summary>
    public bool IsSameAs(Resource other) =>
        (Index, Path, Md5, Size, StoreName, Source?.Address)
            == (other.Index, other.Path, other.Md5, other.Size, other.StoreName, other.Source?.Address)
        && Labels.SequenceEqual(other.Labels)
        && (Source?.Backups ?? []).SequenceEqual(other.Source?.Backups ?? []);

    public Resource AsGone() =>
        new(
            Index,
            new()
            {
                path = Path,
                md5 = Md5,
                size = Size,
                store = StoreName,
            },
            SavePath,
            null
        )
        {
            IsGone = true,
        };
}

namespace Kaldor;

/// <summary>A file of a package and its state on this computer.</summary>
sealed class Resource
{
    volatile bool isDownloaded;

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

    /// <summary>Gets the path as it is written in the file list.</summary>
    public string Path { get; }

    /// <summary>Gets the path relative to the package's directory.</summary>
    public string SavePath { get; }
    public string Md5 { get; }
    public long Size { get; }
    public IReadOnlyList<string> Labels { get; }
    public string StoreName { get; }

    /// <summary>Gets the addresses of the file, or null if only an earlier file list contains it.</summary>
    public FileSource? Source { get; }

    /// <summary>Gets or sets whether the file was installed with the application.</summary>
    public bool IsShipped { get; set; }

    /// <summary>Gets whether the file was removed from the latest file list.</summary>
    public bool IsRemoved { get; init; }

    /// <summary>Gets or sets whether the complete file existed on this computer at the last check.</summary>
    public bool IsDownloaded
    {
        get => isDownloaded;
        set => isDownloaded = value;
    }

    /// <summary>Gets or sets the current download, or null.</summary>
    public ResourceDownload? Download { get; set; }

    /// <summary>Gets or sets the size in bytes of the incomplete file, which the next download continues.</summary>
    public long PartBytes { get; set; }

    public long ReceivedBytes => IsDownloaded ? Size : Download?.ReceivedBytes ?? PartBytes;

    /// <summary>
    /// Reads an entry of a file list. The entry is not trusted: its path must not lead out of the package's directory.
    /// </summary>
    /// <param name="listAddress">The address of the file list.</param>
    /// <param name="hosts">Other hosts with the same files.</param>
    public static Resource Read(int index, PackageFile file, Uri? listAddress, IReadOnlyList<string> hosts)
    {
        if (file.size < 0 || file.md5.Length != 32 || !file.md5.All(char.IsAsciiHexDigit))
            throw PackageList.CreateError(
                KaldorKvexErrorCode.kKvexHeaderError,
                $"The size or MD5 hash of \"{file.path}\" is not valid."
            );
        string savePath =
            SafePath.Normalize(file.path)
            ?? throw PackageList.CreateError(
                KaldorKvexErrorCode.kKvexHeaderError,
                $"The path \"{file.path}\" leads out of the package's directory."
            );
        if (listAddress is null)
            return new(index, file, savePath, null);
        var address = new Uri(listAddress, string.Join('/', savePath.Split('/').Select(Uri.EscapeDataString)));
        var source = new FileSource(address)
        {
            BackupAddresses = FileSource.GetBackupAddresses(address, hosts),
            Md5 = file.md5.ToLowerInvariant(),
            Size = file.size,
        };
        return new(index, file, savePath, source);
    }

    /// <summary>Returns whether the entry of another file list is identical.</summary>
    public bool IsSameAs(Resource other) =>
        (Index, Path, Md5, Size, StoreName, Source?.Address)
            == (other.Index, other.Path, other.Md5, other.Size, other.StoreName, other.Source?.Address)
        && Labels.SequenceEqual(other.Labels)
        && (Source?.BackupAddresses ?? []).SequenceEqual(other.Source?.BackupAddresses ?? []);

    public Resource AsRemoved() =>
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
            IsRemoved = true,
        };
}

namespace Kaldor;

/// <summary>The addresses of a file and its known properties.</summary>
sealed record FileSource(Uri Address)
{
    /// <summary>Gets the addresses that are used if <see cref="Address"/> fails.</summary>
    public IReadOnlyList<Uri> BackupAddresses { get; init; } = [];

    /// <summary>Gets the MD5 hash in lowercase, or an empty string if it is unknown.</summary>
    public string Md5 { get; init; } = "";

    /// <summary>Gets the size in bytes, or -1 if it is unknown.</summary>
    public long Size { get; init; } = -1;

    /// <summary>Gets the maximum number of bytes to accept, even if the server announces a larger file.</summary>
    public long MaxBytes { get; init; } = long.MaxValue;

    /// <summary>
    /// Gets the function that reads the complete file, or null. The function must throw a <see cref="DownloadException"/> if
    /// the content is not valid.
    /// </summary>
    public Action<PartFile>? Reader { get; init; }

    /// <summary>Gets the offset of the first requested byte.</summary>
    public long StartOffset { get; init; }

    /// <summary>Gets the offset of the last requested byte, or -1 for the end of the file.</summary>
    public long EndOffset { get; init; } = -1;

    /// <summary>Gets the number of attempts without progress after which <see cref="Address"/> is given up.</summary>
    public int MaxAttempts { get; init; } = 3;

    public int MaxBackupAttempts { get; init; } = 3;

    /// <summary>Returns the address of a file on a web server, or null if the text is not an http or https address.</summary>
    public static Uri? ParseWebAddress(string url) =>
        Uri.TryCreate(url, UriKind.Absolute, out var address)
        && (address.Scheme == Uri.UriSchemeHttp || address.Scheme == Uri.UriSchemeHttps)
            ? address
            : null;

    /// <summary>Returns the same address on other hosts. A host is given as "host", "host:port" or with a scheme.</summary>
    public static IReadOnlyList<Uri> GetBackupAddresses(Uri address, IEnumerable<string>? hosts) =>
        [.. (hosts ?? []).Select(host => ReplaceHost(address, host)).OfType<Uri>()];

    static Uri? ReplaceHost(Uri address, string host)
    {
        string hostUrl = host.Contains("://", StringComparison.Ordinal) ? host : $"{address.Scheme}://{host}";
        return ParseWebAddress(hostUrl) is { } hostAddress
            ? new(hostAddress.GetLeftPart(UriPartial.Authority) + address.PathAndQuery)
            : null;
    }
}

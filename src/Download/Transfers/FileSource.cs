namespace Kaldor;

/// <summary>Where a file is to be had, and what is known about it.</summary>
sealed record FileSource(Uri Address)
{
    /// <summary>Addresses to turn to when the first one fails.</summary>
    public IReadOnlyList<Uri> Backups { get; init; } = [];

    /// <summary>In lowercase; empty when it is not known.</summary>
    public string Md5 { get; init; } = "";

    /// <summary>-1 when it is not known.</summary>
    public long Size { get; init; } = -1;

    /// <summary>The most bytes to take from a server when the size is not known.</summary>
    public long MostBytes { get; init; } = long.MaxValue;

    /// <summary>Reads the whole file. What it throws means that the server has given something else.</summary>
    public Action<PartFile>? Read { get; init; }

    /// <summary>Only the bytes from here on are wanted.</summary>
    public long Start { get; init; }

    /// <summary>The last byte that is wanted; -1 for all up to the end.</summary>
    public long End { get; init; } = -1;

    /// <summary>How often an address is asked without getting further.</summary>
    public int Tries { get; init; } = 3;

    public int BackupTries { get; init; } = 3;

    /// <summary>The address of a web file; null for anything else.</summary>
    public static Uri? WebAddress(string url) =>
        Uri.TryCreate(url, UriKind.Absolute, out var address)
        && (address.Scheme == Uri.UriSchemeHttp || address.Scheme == Uri.UriSchemeHttps)
            ? address
            : null;

    /// <summary>The same address on other hosts, each given as "host", "host:port" or with a scheme before it.</summary>
    public static IReadOnlyList<Uri> OnHosts(Uri address, IEnumerable<string>? hosts) =>
        [.. (hosts ?? []).Select(host => OnHost(address, host)).OfType<Uri>()];

    static Uri? OnHost(Uri address, string host)
    {
        string root = host.Contains("://", StringComparison.Ordinal) ? host : $"{address.Scheme}://{host}";
        return WebAddress(root) is { } other ? new(other.GetLeftPart(UriPartial.Authority) + address.PathAndQuery) : null;
    }
}

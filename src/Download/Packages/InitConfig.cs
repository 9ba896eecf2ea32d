using Engine;

namespace Kaldor;

/// <summary>Where a package is to be had.</summary>
[ScriptApi]
public sealed class InitConfig
{
    /// <summary>The address of the package's list, beside which its files lie.</summary>
    public string url = "";

    /// <summary>Other hosts that have the same, such as "mirror.example.org:8080".</summary>
    public List<string>? backupHosts;

    /// <summary>Addresses of differences to former versions. They are kept, and whole files are fetched.</summary>
    public List<string>? diffPatchUrls;

    /// <inheritdoc cref="diffPatchUrls"/>
    public List<string>? incrementalPackUrls;

    /// <summary>What came with the application and need not be fetched, as a list of the same form.</summary>
    public string appBaseResJson = "";
}

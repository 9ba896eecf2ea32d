using Engine;

namespace Kaldor;

/// <summary>The addresses of a resource package.</summary>
[ScriptApi]
public sealed class InitConfig
{
    /// <summary>The address of the package's file list. The addresses of the files are relative to it.</summary>
    public string url = "";

    /// <summary>Other hosts with the same files, for example "mirror.example.org:8080".</summary>
    public List<string>? backupHosts;

    /// <summary>
    /// Addresses of patches from earlier versions. They are stored but not used, because complete files are downloaded.
    /// </summary>
    public List<string>? diffPatchUrls;

    /// <inheritdoc cref="diffPatchUrls"/>
    public List<string>? incrementalPackUrls;

    /// <summary>
    /// The files that were installed with the application and need no download, as JSON text in the format of the file list.
    /// </summary>
    public string appBaseResJson = "";
}

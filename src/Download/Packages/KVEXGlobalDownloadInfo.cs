using Engine;

namespace Kaldor;

/// <summary>A report about all that a package downloads. Files are given as ranges of their numbers.</summary>
[ScriptApi]
public sealed class KVEXGlobalDownloadInfo
{
    public long kvexId;

    /// <summary>A <see cref="KVEXStatusEnum"/>, from which the meaning of the rest follows.</summary>
    public int what;

    /// <summary>The bytes that are here; at the end the status.</summary>
    public long curBytes;
    public long totalBytes;
    public string errorMsg = "";
    public int[] vec1 = [];
    public int[] vec2 = [];
}

using Engine;

namespace Kaldor;

/// <summary>
/// The result of loading a package's file list. The changes since the previous list are given as ranges of file indices.
/// </summary>
[ScriptApi]
public sealed class KVEXInitInfo
{
    /// <summary>The result as a <see cref="KVEXStatusEnum"/> value.</summary>
    public int status;
    public int errorCode;
    public string errorMsg = "";
    public int[] added = [];
    public int[] deleted = [];
    public int[] modified = [];
}

using Engine;

namespace Kaldor;

/// <summary>How the start of a package ended, and how its list differs from the one before, as ranges of numbers.</summary>
[ScriptApi]
public sealed class KVEXInitInfo
{
    /// <summary>A <see cref="KVEXStatusEnum"/>.</summary>
    public int status;
    public int errorCode;
    public string errorMsg = "";
    public int[] added = [];
    public int[] deleted = [];
    public int[] modified = [];
}

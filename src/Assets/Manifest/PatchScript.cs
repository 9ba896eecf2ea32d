using Engine;

namespace Ambrix.AssetBundles;

/// <summary>A script file in the manifest.</summary>
[ScriptApi]
public sealed class PatchScript
{
    public string AssetPath = "";
    public string Hash = "";
    public string CRC = "";
    public long SizeBytes;
    public int Version;
    public string[] Tags = [];
}

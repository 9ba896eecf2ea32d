using Engine;

namespace Ambrix.AssetBundles;

/// <summary>One file of the manifest that lies in no bundle.</summary>
[ScriptApi]
public sealed class PatchRawAsset
{
    public string AssetName = "";
    public string Hash = "";
    public string CRC = "";
    public long SizeBytes;
    public int Version;
    public string[] Tags = [];
}

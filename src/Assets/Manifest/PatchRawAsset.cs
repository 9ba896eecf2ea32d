using Engine;

namespace Ambrix.AssetBundles;

/// <summary>A file in the manifest that is not part of a bundle.</summary>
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

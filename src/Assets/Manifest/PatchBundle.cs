using Engine;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>A bundle in the manifest.</summary>
[ScriptApi]
public sealed class PatchBundle
{
    const int EncryptedBit = 0;
    const int BuildinBit = 1;

    public string BundleName = "";

    /// <summary>
    /// The hash of the bundle, which is also its name in stores and in the folder <see cref="PatchManager.ExtraPath"/>.
    /// </summary>
    public string Hash = "";
    public string CRC = "";
    public long SizeBytes;
    public int Version;
    public string[] Tags = [];
    public int Flags;
    public List<int> GroupIDs = [];

    public bool IsEncrypted { get; private set; }

    public bool IsBuildin { get; private set; }

    public void SetFlagsValue(bool isEncrypted, bool isBuildin)
    {
        if (HotFix.Replaces(811, this, isEncrypted, isBuildin))
            return;
        var mask = new BitMask32();
        if (isEncrypted)
            mask.Open(EncryptedBit);
        if (isBuildin)
            mask.Open(BuildinBit);
        Flags = mask;
        ParseFlagsValue();
    }

    /// <summary>Updates the properties from <see cref="Flags"/>.</summary>
    public void ParseFlagsValue()
    {
        if (HotFix.Replaces(812, this))
            return;
        BitMask32 mask = Flags;
        IsEncrypted = mask.Test(EncryptedBit);
        IsBuildin = mask.Test(BuildinBit);
    }

    public bool HasTag(string[] tags)
    {
        if (HotFix.Replaces(813, out bool result, this, tags))
            return result;
        return tags is not null && tags.Intersect(Tags).Any();
    }

    /// <summary>Returns whether the bundle comes with the application, which is the case if it has no tags.</summary>
    public bool IsPureBuildin()
    {
        if (HotFix.Replaces(814, out bool result, this))
            return result;
        return Tags.Length == 0;
    }
}

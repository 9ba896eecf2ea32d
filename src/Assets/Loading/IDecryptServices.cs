using Engine;

namespace Ambrix.AssetBundles;

/// <summary>Where the asset system could be given enciphered content. Bundles are opened without it.</summary>
[ScriptApi]
public interface IDecryptServices
{
    string DecryptFile(string path);

    ulong GetDecryptOffset(PatchBundle bundleInfo);
}

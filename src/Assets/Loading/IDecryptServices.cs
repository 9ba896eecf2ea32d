using Engine;

namespace Ambrix.AssetBundles;

/// <summary>An interface for the decryption of content. The asset system does not use it to open bundles.</summary>
[ScriptApi]
public interface IDecryptServices
{
    string DecryptFile(string path);

    ulong GetDecryptOffset(PatchBundle bundleInfo);
}

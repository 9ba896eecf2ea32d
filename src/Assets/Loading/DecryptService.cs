using System.Security.Cryptography;
using System.Text;
using Engine;

namespace Ambrix.AssetBundles;

/// <summary>Decrypts the scripts that were encrypted when they were packed. All other files are not encrypted.</summary>
[ScriptApi]
public sealed class DecryptService : IDecryptServices
{
    /// <summary>
    /// Gets or sets the password of eight characters. The default is from the settings. Its 16 bytes are both the key and the
    /// initialization vector, because existing files were encrypted in this way.
    /// </summary>
    [NoVAzaviz]
    public static string password
    {
        get => field ?? Settings.Get("scripts.password", "");
        set;
    }

    public string DecryptFile(string path) => "";

    public ulong GetDecryptOffset(PatchBundle bundleInfo) => 0;

    /// <summary>Returns the text of an encrypted file.</summary>
    public static string DecryptScript(string path)
    {
        byte[] key = Encoding.Unicode.GetBytes(password);
        if (key.Length != 16)
            throw new InvalidOperationException("The setting \"scripts.password\" must have eight characters.");
        using var aes = Aes.Create();
        aes.Key = key;
        using var decryptedContent = new MemoryStream(aes.DecryptCbc(File.ReadAllBytes(path), key));
        using var reader = new StreamReader(decryptedContent, Encoding.UTF8);
        return reader.ReadToEnd();
    }
}

using System.Security.Cryptography;
using System.Text;
using Engine;

namespace Ambrix.AssetBundles;

/// <summary>Deciphers the scripts that were enciphered when they were packed. Everything else is stored in the clear.</summary>
[ScriptApi]
public sealed class DecryptService : IDecryptServices
{
    /// <summary>
    /// Eight characters, from the settings. Their 16 bytes are key and initialisation vector at once: the files that exist
    /// are made that way.
    /// </summary>
    [NoVAzaviz]
    public static string password
    {
        get => field ?? Settings.Get("scripts.password", "");
        set;
    }

    public string DecryptFile(string path) => "";

    public ulong GetDecryptOffset(PatchBundle bundleInfo) => 0;

    /// <summary>The text of an enciphered file.</summary>
    public static string DecryptScript(string path)
    {
        byte[] key = Encoding.Unicode.GetBytes(password);
        if (key.Length != 16)
            throw new InvalidOperationException("The setting \"scripts.password\" must have eight characters.");
        using var aes = Aes.Create();
        aes.Key = key;
        using var plain = new MemoryStream(aes.DecryptCbc(File.ReadAllBytes(path), key));
        using var reader = new StreamReader(plain, Encoding.UTF8);
        return reader.ReadToEnd();
    }
}

using System.Security.Cryptography;
using System.Text;

namespace Modules.Dido;

/// <summary>
/// Decrypts private keys in the format of older tools. The PEM text names the cipher and the initialization vector in a line
/// such as <c>DEK-Info: AES-256-CBC,0123...</c>. .NET reads only the newer format.
/// </summary>
static class LegacyPem
{
    const int SaltSize = 8;

    public static bool IsEncrypted(string pem) => pem.Contains("Proc-Type: 4,ENCRYPTED", StringComparison.Ordinal);

    /// <summary>Returns the key in DER format.</summary>
    /// <exception cref="CryptographicException">The text is malformed, or the pass phrase is wrong.</exception>
    public static byte[] Decrypt(string pem, string passPhrase)
    {
        const string InfoPrefix = "DEK-Info:";
        string[] lines = pem.Split('\n', StringSplitOptions.TrimEntries);
        int infoIndex = Array.FindIndex(lines, line => line.StartsWith(InfoPrefix, StringComparison.Ordinal));
        int endIndex = Array.FindIndex(
            lines,
            Math.Max(infoIndex, 0),
            line => line.StartsWith("-----END", StringComparison.Ordinal)
        );
        if (infoIndex < 0 || endIndex < 0 || lines[infoIndex][InfoPrefix.Length..].Split(',') is not [var name, var hexVector])
            throw new CryptographicException("The encrypted key is malformed.");
        try
        {
            using SymmetricAlgorithm cipher = CreateCipher(name.Trim());
            byte[] initializationVector = Convert.FromHexString(hexVector);
            cipher.Key = DeriveKey(
                Encoding.UTF8.GetBytes(passPhrase),
                initializationVector.AsSpan(0, SaltSize),
                cipher.KeySize / 8
            );
            return cipher.DecryptCbc(
                Convert.FromBase64String(string.Concat(lines[(infoIndex + 1)..endIndex])),
                initializationVector
            );
        }
        catch (Exception e) when (e is FormatException or ArgumentException)
        {
            throw new CryptographicException("The encrypted key is malformed.", e);
        }
    }

    static SymmetricAlgorithm CreateCipher(string name)
    {
        SymmetricAlgorithm cipher = name == "DES-EDE3-CBC" ? TripleDES.Create() : Aes.Create();
        cipher.KeySize = name switch
        {
            "DES-EDE3-CBC" or "AES-192-CBC" => 192,
            "AES-128-CBC" => 128,
            "AES-256-CBC" => 256,
            _ => throw new CryptographicException($"The key is encrypted with {name}, which is not supported."),
        };
        return cipher;
    }

    /// <summary>
    /// Derives the key from the pass phrase. The format prescribes repeated MD5 hashes until the key is long enough.
    /// </summary>
    static byte[] DeriveKey(byte[] passPhrase, ReadOnlySpan<byte> salt, int size)
    {
        byte[] key = [];
        for (byte[] hash = []; key.Length < size; key = [.. key, .. hash])
            hash = MD5.HashData([.. hash, .. passPhrase, .. salt]);
        return key[..size];
    }
}

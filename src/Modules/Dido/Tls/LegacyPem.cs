using System.Security.Cryptography;
using System.Text;

namespace Modules.Dido;

/// <summary>
/// Decrypts private keys in the format of older tools. The PEM text names the cipher and the initialization vector in a line that
/// starts with <c>DEK-Info: AES-256-CBC,</c>. .NET reads only the newer format.
/// </summary>
static class LegacyPem
{
    const int SaltSize = 8;

    public static bool IsEncrypted(string pem) => pem.Contains("Proc-Type: 4,ENCRYPTED", StringComparison.Ordinal);

    /// <summary>Returns the key in DER format.</summary>
    /// <exception cref="CryptographicException">The text is malformed, or the pass phrase is wrong.</exception>
    public static byte[] Decrypt(string pem, string passPhrase)
    {
        const string Info = "DEK-Info:";
        string[] lines = pem.Split('\n', StringSplitOptions.TrimEntries);
        int info = Array.FindIndex(lines, line => line.StartsWith(Info, StringComparison.Ordinal));
        int end = Array.FindIndex(lines, Math.Max(info, 0), line => line.StartsWith("-----END", StringComparison.Ordinal));
        if (info < 0 || end < 0 || lines[info][Info.Length..].Split(',') is not [var name, var vector])
            throw new CryptographicException("The encrypted key is malformed.");
        try
        {
            using SymmetricAlgorithm cipher = Cipher(name.Trim());
            byte[] start = Convert.FromHexString(vector);
            cipher.Key = DeriveKey(Encoding.UTF8.GetBytes(passPhrase), start.AsSpan(0, SaltSize), cipher.KeySize / 8);
            return cipher.DecryptCbc(Convert.FromBase64String(string.Concat(lines[(info + 1)..end])), start);
        }
        catch (Exception e) when (e is FormatException or ArgumentException)
        {
            throw new CryptographicException("The encrypted key is malformed.", e);
        }
    }

    static SymmetricAlgorithm Cipher(string name)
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
        for (byte[] last = []; key.Length < size; key = [.. key, .. last])
            last = MD5.HashData([.. last, .. passPhrase, .. salt]);
        return key[..size];
    }
}

using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using System.Text;

namespace Modules.Dido;

/// <summary>Reads certificates: a single one in DER format, or any number in PEM format.</summary>
static class Certificates
{
    static readonly byte[] pemStart = "-----BEGIN "u8.ToArray();

    public static X509Certificate2Collection Read(byte[] data)
    {
        var certificates = new X509Certificate2Collection();
        if (data.AsSpan().IndexOf(pemStart) >= 0)
            certificates.ImportFromPem(Encoding.ASCII.GetString(data));
        else
            certificates.Add(X509CertificateLoader.LoadCertificate(data));
        return certificates.Count > 0 ? certificates : throw new CryptographicException("The data contains no certificate.");
    }

    /// <summary>
    /// Reads the certificates of a file that may contain anything. Returns null if it contains none or cannot be read.
    /// </summary>
    public static X509Certificate2Collection? TryRead(FileInfo file)
    {
        try
        {
            // A pipe has no length, and reading it would never end.
            return file.Length > 0 ? Read(File.ReadAllBytes(file.FullName)) : null;
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException or CryptographicException)
        {
            return null;
        }
    }
}

/// <summary>
/// Reads RSA and elliptic-curve private keys in DER or PEM format. The pass phrase is requested only if the key is encrypted.
/// </summary>
static class PrivateKeys
{
    public static AsymmetricAlgorithm Read(byte[] data, TlsFileFormat format, Func<string> passPhrase)
    {
        string pem = format == TlsFileFormat.pem ? Encoding.ASCII.GetString(data) : "";
        if (LegacyPem.IsEncrypted(pem))
            (data, pem) = (LegacyPem.Decrypt(pem, passPhrase()), "");
        string? password = pem.Contains("ENCRYPTED", StringComparison.Ordinal) ? passPhrase() : null;
        return TryRead(RSA.Create(), data, pem, password)
            ?? TryRead(ECDsa.Create(), data, pem, password)
            ?? throw new CryptographicException("The data contains no usable private key, or the pass phrase is wrong.");
    }

    static AsymmetricAlgorithm? TryRead(AsymmetricAlgorithm key, byte[] data, string pem, string? password)
    {
        try
        {
            if (password is not null)
                key.ImportFromEncryptedPem(pem, password);
            else if (pem != "")
                key.ImportFromPem(pem);
            else if (key is RSA rsa && !IsPkcs8(data))
                rsa.ImportRSAPrivateKey(data, out _);
            else if (key is ECDsa ecdsa && !IsPkcs8(data))
                ecdsa.ImportECPrivateKey(data, out _);
            else
                key.ImportPkcs8PrivateKey(data, out _);
            return key;
        }
        catch (Exception e) when (e is CryptographicException or ArgumentException)
        {
            key.Dispose();
            return null;
        }
    }

    /// <summary>
    /// Returns whether the key is in PKCS #8 format, which includes the type of the key: the version is followed by a sequence
    /// instead of a number.
    /// </summary>
    static bool IsPkcs8(byte[] data) => data.AsSpan().IndexOf((ReadOnlySpan<byte>)[0x02, 0x01, 0x00, 0x30]) is >= 0 and < 8;
}

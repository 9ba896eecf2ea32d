/*
 * Creates a self-signed authority and three certificates signed by it, and writes them as PEM
 * files for TLS libraries and command-line tools. The constructor does all the work, so the files
 * exist as soon as a test class receives the object; the authority must come first because Issue
 * signs with it.
 */
using System.Net;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using Tests;

namespace Modules.Tests.Dido;

/// <summary>
/// A certificate authority for tests and its certificates, as PEM files in a directory: ca.pem, good.pem, good.key, ...
/// </summary>
public sealed class TestCertificates : IDisposable
{
    readonly TempDirectory directory = new();
    readonly X509Certificate2 authority;

    public TestCertificates()
    {
        using var key = RSA.Create(2048);
        var request = new CertificateRequest("CN=Test authority", key, HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1);
        // Marks the certificate as an authority. Without this, verifiers would reject what it
        // signs.
        request.CertificateExtensions.Add(new X509BasicConstraintsExtension(true, false, 0, true));
        request.CertificateExtensions.Add(new X509KeyUsageExtension(X509KeyUsageFlags.KeyCertSign, true));
        request.CertificateExtensions.Add(new X509SubjectKeyIdentifierExtension(request.PublicKey, false));
        // This period encloses those of the issued certificates, which reach from seven days ago
        // to five days ahead.
        authority = request.CreateSelfSigned(DateTimeOffset.UtcNow.AddDays(-10), DateTimeOffset.UtcNow.AddDays(10));
        File.WriteAllText(Path("ca.pem"), authority.ExportCertificatePem());
        Issue("good", "localhost", days: 5);
        Issue("expired", "localhost", days: -1);
        Issue("other", "other.example", days: 5);
    }

    public string DirectoryPath => directory.Path;

    public string Path(string file) => directory[file];

    public void Dispose() => directory.Dispose();

    void Issue(string file, string host, int days)
    {
        using var key = RSA.Create(2048);
        var request = new CertificateRequest($"CN={host}", key, HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1);
        var names = new SubjectAlternativeNameBuilder();
        names.AddDnsName(host);
        if (host == "localhost")
            names.AddIpAddress(IPAddress.Loopback);
        request.CertificateExtensions.Add(names.Build());
        // Each certificate is valid for six days: 5 gives yesterday until in five days, -1 gives
        // seven days ago until yesterday, which is expired.
        DateTimeOffset expiration = DateTimeOffset.UtcNow.AddDays(days);
        using X509Certificate2 issued = request.Create(
            authority,
            expiration.AddDays(-6),
            expiration,
            RandomNumberGenerator.GetBytes(8)
        );
        File.WriteAllText(Path(file + ".pem"), issued.ExportCertificatePem());
        File.WriteAllText(Path(file + ".key"), key.ExportPkcs8PrivateKeyPem());
    }
}

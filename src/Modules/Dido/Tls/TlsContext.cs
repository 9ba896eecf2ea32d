using System.Net.Security;
using System.Security.Authentication;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using Interpreter.Binding;

namespace Modules.Dido;

/// <summary>
/// The settings that TLS connections and servers share: protocol versions, trusted authorities, the local certificate and the
/// verification of peers. Clients verify the certificate chain and the host name unless <c>verify_none</c> is set. If no
/// authorities are added, the context trusts those of the system.
/// </summary>
[PyType("dido.asio.ssl.Context", Doc = "The settings that TLS connections and servers share.")]
public sealed partial class TlsContext
{
    readonly X509Certificate2Collection authorities = [];
    readonly X509Certificate2Collection chain = [];
    readonly TlsMethod method;
    bool trustsSystem;
    AsymmetricAlgorithm? privateKey;
    SslStreamCertificateContext? certificateContext;
    PyFunction<string>? passwordCallback;
    PyFunction<bool>? verifyCallback;
    long options;

    [Py]
    public TlsContext(TlsMethod method)
    {
        if (method is >= TlsMethod.sslv2 and <= TlsMethod.sslv3_server)
            throw new ArgumentException("SSL 2 and 3 are not supported any more.");
        this.method = method;
    }

    [Py("default_workarounds")]
    public const long DefaultWorkarounds = 0x80000854;

    [Py("no_compression")]
    public const long NoCompression = 0x20000;

    [Py("no_sslv2")]
    public const long NoSsl2 = 0;

    [Py("no_sslv3")]
    public const long NoSsl3 = 0x2000000;

    [Py("no_tlsv1")]
    public const long NoTls10 = 0x4000000;

    [Py("no_tlsv1_1")]
    public const long NoTls11 = 0x10000000;

    [Py("no_tlsv1_2")]
    public const long NoTls12 = 0x8000000;

    [Py("no_tlsv1_3")]
    public const long NoTls13 = 0x20000000;

    [Py("single_dh_use")]
    public const long SingleDhUse = 0;

    /// <summary>Gets how peers are verified. Null selects the default of a client or a server.</summary>
    internal VerifyMode? VerifyMode { get; private set; }

    internal int? VerifyDepth { get; private set; }

    internal PyFunction<bool>? VerifyCallback => verifyCallback;

    [Py(Doc = "Enables options.")]
    public void SetOptions(long options) => this.options |= options;

    [Py(Doc = "Disables options.")]
    public void ClearOptions(long options) => this.options &= ~options;

    [Py(Doc = "Sets how the certificates of peers are verified.")]
    public void SetVerifyMode(int mode) => VerifyMode = (VerifyMode)mode;

    [Py(Doc = "Sets the maximum length of certificate chains.")]
    public void SetVerifyDepth(int depth) => VerifyDepth = depth;

    [Py(
        Doc = "Sets a function that decides whether a certificate is accepted. It receives the result so far and a VerifyContext."
    )]
    public void SetVerifyCallback(PyFunction<bool> callback) => PyObject.Replace(ref verifyCallback, callback);

    [Py(Doc = "Sets the function that returns the pass phrase of an encrypted private key.")]
    public void SetPasswordCallback(PyFunction<string> callback) => PyObject.Replace(ref passwordCallback, callback);

    [Py(Doc = "Adds a trusted certificate authority.")]
    public void AddCertificateAuthority(byte[] certificate) => authorities.AddRange(Certificates.Read(certificate));

    [Py(Doc = "Adds the trusted certificate authorities in a file.")]
    public void LoadVerifyFile(string file) => AddCertificateAuthority(File.ReadAllBytes(file));

    [Py(Doc = "Adds the trusted certificate authorities in the files of a directory.")]
    public void AddVerifyPath(string directory)
    {
        foreach (FileInfo file in new DirectoryInfo(directory).EnumerateFiles())
            if (Certificates.TryRead(file) is { } certificates)
                authorities.AddRange(certificates);
    }

    [Py(Doc = "Trusts the certificate authorities of the system in addition to those that were added.")]
    public void SetDefaultVerifyPaths() => trustsSystem = true;

    [Py(Doc = "Sets the local certificate and its intermediate certificates.")]
    public void UseCertificateChain(byte[] chain)
    {
        var certificates = Certificates.Read(chain);
        certificateContext = null;
        this.chain.Clear();
        this.chain.AddRange(certificates);
    }

    [Py(Doc = "Reads the local certificate and its intermediate certificates from a file.")]
    public void UseCertificateChainFile(string file) => UseCertificateChain(File.ReadAllBytes(file));

    [Py(Doc = "Reads the local certificate from a file.")]
    public void UseCertificateFile(string file, TlsFileFormat format) => UseCertificateChain(File.ReadAllBytes(file));

    /// <summary>
    /// Sets the private key. The certificate should be set first, so that a key that does not match is rejected here.
    /// </summary>
    [Py(Doc = "Sets the private key of the certificate.")]
    public void UsePrivateKey(byte[] key, TlsFileFormat format)
    {
        AsymmetricAlgorithm parsedKey = PrivateKeys.Read(key, format, () => passwordCallback?.Call() ?? "");
        if (chain.Count > 0)
            CombineWithKey(chain[0], parsedKey).Dispose();
        privateKey = parsedKey;
        certificateContext = null;
    }

    [Py(Doc = "Reads the private key of the certificate from a file.")]
    public void UsePrivateKeyFile(string file, TlsFileFormat format) => UsePrivateKey(File.ReadAllBytes(file), format);

    [Py(Doc = "Sets the RSA key of the certificate.")]
    public void UseRsaPrivateKey(byte[] key, TlsFileFormat format) => UsePrivateKey(key, format);

    [Py(Doc = "Reads the RSA key of the certificate from a file.")]
    public void UseRsaPrivateKeyFile(string file, TlsFileFormat format) => UsePrivateKeyFile(file, format);

    /// <summary>
    /// Accepts the parameters of an old key exchange that is not supported. The method only checks that they are not empty.
    /// </summary>
    [Py(Doc = "Accepts Diffie-Hellman parameters, which have no effect.")]
    public void UseTmpDh(byte[] parameters)
    {
        if (parameters.Length == 0)
            throw new ArgumentException("The parameters are empty.");
    }

    [Py(Doc = "Accepts a file with Diffie-Hellman parameters, which have no effect.")]
    public void UseTmpDhFile(string file) => UseTmpDh(File.ReadAllBytes(file));

    internal SslProtocols Protocols
    {
        get
        {
            // Old versions are used only if the method names them.
            SslProtocols allowed = method switch
            {
                >= TlsMethod.tlsv1 and <= TlsMethod.tlsv1_server => (SslProtocols)0xC0,
                >= TlsMethod.tlsv11 and <= TlsMethod.tlsv11_server => (SslProtocols)0x300,
                >= TlsMethod.tlsv12 and <= TlsMethod.tlsv12_server => SslProtocols.Tls12,
                >= TlsMethod.tlsv13 and <= TlsMethod.tlsv13_server => SslProtocols.Tls13,
                _ => SslProtocols.Tls12 | SslProtocols.Tls13,
            };
            if ((options & NoTls12) != 0)
                allowed &= ~SslProtocols.Tls12;
            if ((options & NoTls13) != 0)
                allowed &= ~SslProtocols.Tls13;
            return allowed != SslProtocols.None
                ? allowed
                : throw new AuthenticationException("The options of the context disable all protocol versions.");
        }
    }

    internal SslClientAuthenticationOptions ForClient(string host, PeerVerifier verifier) =>
        new()
        {
            TargetHost = host,
            EnabledSslProtocols = Protocols,
            CertificateChainPolicy = CreateChainPolicy(),
            RemoteCertificateValidationCallback = (_, certificate, chain, errors) => verifier.Accepts(certificate, chain, errors),
            ClientCertificateContext = privateKey is null ? null : GetCertificateContext(),
        };

    internal SslServerAuthenticationOptions ForServer(PeerVerifier verifier) =>
        new()
        {
            EnabledSslProtocols = Protocols,
            CertificateChainPolicy = CreateChainPolicy(),
            RemoteCertificateValidationCallback = (_, certificate, chain, errors) => verifier.Accepts(certificate, chain, errors),
            ServerCertificateContext = GetCertificateContext(),
            ClientCertificateRequired = verifier.EffectiveMode != Dido.VerifyMode.None,
        };

    /// <summary>
    /// Returns the policy for certificate chains. Verification never accesses the network, because this would block the event
    /// loop.
    /// </summary>
    X509ChainPolicy CreateChainPolicy()
    {
        var policy = new X509ChainPolicy { RevocationMode = X509RevocationMode.NoCheck, DisableCertificateDownloads = true };
        if (authorities.Count == 0)
            return policy;
        policy.TrustMode = X509ChainTrustMode.CustomRootTrust;
        policy.CustomTrustStore.AddRange(authorities);
        if (trustsSystem)
        {
            using var system = new X509Store(StoreName.Root, StoreLocation.LocalMachine, OpenFlags.ReadOnly);
            policy.CustomTrustStore.AddRange(system.Certificates);
        }
        return policy;
    }

    SslStreamCertificateContext GetCertificateContext()
    {
        if (certificateContext is not null)
            return certificateContext;
        if (chain.Count == 0)
            throw new UnusableKeyException("The context has no certificate.");
        if (privateKey is null)
            throw new UnusableKeyException("The context has no private key for its certificate.");
        var intermediates = new X509Certificate2Collection(chain.Skip(1).ToArray());
        return certificateContext = SslStreamCertificateContext.Create(
            CombineWithKey(chain[0], privateKey),
            intermediates,
            offline: true
        );
    }

    static X509Certificate2 CombineWithKey(X509Certificate2 certificate, AsymmetricAlgorithm key)
    {
        try
        {
            return key is RSA rsa ? certificate.CopyWithPrivateKey(rsa) : certificate.CopyWithPrivateKey((ECDsa)key);
        }
        catch (ArgumentException)
        {
            throw new UnusableKeyException("The private key does not belong to the context's certificate.");
        }
    }
}

/// <summary>
/// The exception that is thrown when a context has no usable certificate or private key. The peer sees only a broken connection,
/// so the error must be reported locally.
/// </summary>
sealed class UnusableKeyException(string message) : CryptographicException(message);

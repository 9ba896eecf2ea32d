using System.Security.Cryptography.X509Certificates;
using Interpreter.Binding;

namespace Modules.Dido;

[PyType("dido.asio.ssl.VerifyContext", Doc = "The certificate that a verify callback checks.")]
public sealed partial class VerifyContext
{
    readonly X509Certificate2 certificate;

    internal VerifyContext(X509Certificate2 certificate, int depth, string error) =>
        (this.certificate, Depth, Error) = (certificate, depth, error);

    /// <summary>
    /// Gets the position in the certificate chain: 0 for the peer's certificate, larger numbers for the authorities that signed
    /// it.
    /// </summary>
    [Py]
    public int Depth { get; }

    /// <summary>Gets the error of the certificate, or an empty text if it has none.</summary>
    [Py]
    public string Error { get; }

    [Py]
    public string Subject => certificate.Subject;

    [Py]
    public string Issuer => certificate.Issuer;

    /// <summary>Gets the certificate in DER format.</summary>
    [Py]
    public byte[] Certificate => certificate.RawData;
}

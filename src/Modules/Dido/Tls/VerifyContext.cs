using System.Security.Cryptography.X509Certificates;
using Interpreter.Binding;

namespace Modules.Dido;

[PyType("dido.asio.ssl.VerifyContext", Doc = "The certificate that a verify callback is asked about.")]
public sealed partial class VerifyContext
{
    readonly X509Certificate2 certificate;

    internal VerifyContext(X509Certificate2 certificate, int depth, string error) =>
        (this.certificate, Depth, Error) = (certificate, depth, error);

    /// <summary>0 for the peer's own certificate, more for those that vouch for it.</summary>
    [Py]
    public int Depth { get; }

    /// <summary>What is wrong with it; empty when nothing is.</summary>
    [Py]
    public string Error { get; }

    [Py]
    public string Subject => certificate.Subject;

    [Py]
    public string Issuer => certificate.Issuer;

    /// <summary>The certificate itself, in DER.</summary>
    [Py]
    public byte[] Certificate => certificate.RawData;
}

using Interpreter.Binding;

namespace Modules.Dido;

/// <summary>
/// The protocol version and the role of a connection: client, server or both. sslv23 and tls select all current versions.
/// </summary>
[PyType("dido.asio.ssl.Context.Method")]
public enum TlsMethod
{
    sslv2,
    sslv2_client,
    sslv2_server,
    sslv3,
    sslv3_client,
    sslv3_server,
    tlsv1,
    tlsv1_client,
    tlsv1_server,
    sslv23,
    sslv23_client,
    sslv23_server,
    tlsv11,
    tlsv11_client,
    tlsv11_server,
    tlsv12,
    tlsv12_client,
    tlsv12_server,
    tlsv13,
    tlsv13_client,
    tlsv13_server,
    tls,
    tls_client,
    tls_server,
}

[PyType("dido.asio.ssl.Context.FileFormat")]
public enum TlsFileFormat
{
    asn1,
    pem,
}

[PyType("dido.asio.ssl.Context.PasswordPurpose")]
public enum TlsPasswordPurpose
{
    for_reading,
    for_writing,
}

/// <summary>Specifies how a peer's certificate is verified. Scripts combine the numbers.</summary>
[Flags]
enum VerifyMode
{
    None = 0,
    Peer = 1,
    FailIfNoPeerCertificate = 2,
    ClientOnce = 4,
}

// The members of the enums are also available on the context's type: Context(Context.tls_client).
public sealed partial class TlsContext
{
    [Py]
    public static readonly TlsMethod sslv2 = TlsMethod.sslv2,
        sslv2_client = TlsMethod.sslv2_client,
        sslv2_server = TlsMethod.sslv2_server,
        sslv3 = TlsMethod.sslv3,
        sslv3_client = TlsMethod.sslv3_client,
        sslv3_server = TlsMethod.sslv3_server,
        tlsv1 = TlsMethod.tlsv1,
        tlsv1_client = TlsMethod.tlsv1_client,
        tlsv1_server = TlsMethod.tlsv1_server,
        sslv23 = TlsMethod.sslv23,
        sslv23_client = TlsMethod.sslv23_client,
        sslv23_server = TlsMethod.sslv23_server,
        tlsv11 = TlsMethod.tlsv11,
        tlsv11_client = TlsMethod.tlsv11_client,
        tlsv11_server = TlsMethod.tlsv11_server,
        tlsv12 = TlsMethod.tlsv12,
        tlsv12_client = TlsMethod.tlsv12_client,
        tlsv12_server = TlsMethod.tlsv12_server,
        tlsv13 = TlsMethod.tlsv13,
        tlsv13_client = TlsMethod.tlsv13_client,
        tlsv13_server = TlsMethod.tlsv13_server,
        tls = TlsMethod.tls,
        tls_client = TlsMethod.tls_client,
        tls_server = TlsMethod.tls_server;

    [Py]
    public static readonly TlsFileFormat asn1 = TlsFileFormat.asn1,
        pem = TlsFileFormat.pem;

    [Py]
    public static readonly TlsPasswordPurpose for_reading = TlsPasswordPurpose.for_reading,
        for_writing = TlsPasswordPurpose.for_writing;
}

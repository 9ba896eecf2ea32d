using Interpreter.Binding;

namespace Modules.Dido;

/// <summary>Protocol versions and side. sslv23 and tls mean every version in use.</summary>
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

/// <summary>How a peer's certificate is checked. Scripts combine the numbers.</summary>
[Flags]
enum VerifyMode
{
    None = 0,
    Peer = 1,
    FailIfNoPeerCertificate = 2,
    ClientOnce = 4,
}

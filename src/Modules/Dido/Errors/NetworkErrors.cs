namespace Modules.Dido;

/// <summary>The error numbers and messages of name resolution, the event loop and TLS.</summary>
static class NetworkErrors
{
    public const int HostNotFound = 1;
    public const int TryAgain = 2;
    public const int NoRecovery = 3;
    public const int NoData = 4;
    public const int ServiceNotFound = -8;
    public const int AlreadyOpen = 1;
    public const int EndOfFile = 2;
    public const int StreamTruncated = 1;

    /// <summary>
    /// The certificate of the peer is not trusted. The numbers of TLS errors contain the number of the library in the top byte
    /// and the reason in the low 12 bits.
    /// </summary>
    public const int CertificateVerifyFailed = 0x1416F086;
    public const int WrongVersion = 0x1408F10B;
    public const int HandshakeFailure = 0x14094410;
    public const int NoStartLine = 0x0906D06C;
    public const int NoCertificate = 0x140A80B1;
    public const int KeyMismatch = 0x0B080074;

    public static string GetNetDbMessage(int value) =>
        value switch
        {
            HostNotFound => "Host not found (authoritative)",
            TryAgain => "Host not found (non-authoritative), try again later",
            NoRecovery => "A non-recoverable error occurred during database lookup",
            NoData => "The query is valid, but it does not have associated data",
            _ => "asio.netdb error",
        };

    public static string GetAddrInfoMessage(int value) =>
        value switch
        {
            ServiceNotFound => "Service not found",
            -7 => "Socket type not supported",
            _ => "asio.addrinfo error",
        };

    public static string GetMiscMessage(int value) =>
        value switch
        {
            AlreadyOpen => "Already open",
            EndOfFile => "End of file",
            3 => "Element not found",
            4 => "The descriptor does not fit into the select call's fd_set",
            _ => "asio.misc error",
        };

    public static string GetSslMessage(int value) =>
        value switch
        {
            CertificateVerifyFailed => "certificate verify failed",
            WrongVersion => "wrong version number",
            HandshakeFailure => "sslv3 alert handshake failure",
            NoStartLine => "no start line",
            NoCertificate => "no certificate assigned",
            KeyMismatch => "key values mismatch",
            _ => "asio.ssl error",
        };

    public static string GetSslStreamMessage(int value) =>
        value switch
        {
            StreamTruncated => "stream truncated",
            2 => "unspecified system error",
            3 => "unexpected result",
            _ => "asio.ssl.stream error",
        };
}

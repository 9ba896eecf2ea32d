using System.Net;
using System.Net.Sockets;
using System.Security.Authentication;

namespace Engine;

/// <summary>
/// Creates the clients for HTTP requests. They send a User-Agent header, because some servers reject requests without one. The
/// size of responses in memory is limited, but the duration of requests is not.
/// </summary>
public static class HttpClientFactory
{
    /// <summary>
    /// The time to wait for a connection to an address before the next one is also tried. Most servers are reachable at their
    /// first address.
    /// </summary>
    static readonly TimeSpan connectionAttemptDelay = TimeSpan.FromMilliseconds(250);

    /// <summary>The number of the Linux socket option TCP_USER_TIMEOUT.</summary>
    const int TcpUserTimeout = 18;

    /// <summary>
    /// The time in milliseconds after which a connection fails if sent data is not acknowledged. When the computer gets a new IP
    /// address, its old connections stop working, but by default the system only notices this after 15 minutes.
    /// </summary>
    const int MaxUnacknowledgedTime = 60_000;

    public static HttpClient Create(SocketsHttpHandler handler)
    {
        handler.ConnectCallback = Connect;
#pragma warning disable RS0030 // The only allowed place.
        return new(handler)
#pragma warning restore RS0030
        {
            Timeout = Timeout.InfiniteTimeSpan,
            MaxResponseContentBufferSize = Limits.WebResponse.Maximum,
            DefaultRequestHeaders = { UserAgent = { new(Application.identifier, Application.version) } },
        };
    }

    /// <summary>Returns the message of an exception, or of its cause if the exception itself is too general.</summary>
    public static string GetErrorMessage(Exception exception) =>
        exception is HttpRequestException { InnerException: { } cause and (IOException or AuthenticationException) }
            ? cause.Message
            : exception.Message;

    static async ValueTask<Stream> Connect(SocketsHttpConnectionContext context, CancellationToken cancellationToken)
    {
        DnsEndPoint endPoint = context.DnsEndPoint;
        // Dns.GetHostAddressesAsync rejects 0.0.0.0, which is often used as the address of servers on the same computer.
        IPAddress[] addresses = IPAddress.TryParse(endPoint.Host, out var address)
            ? [address]
            : await Dns.GetHostAddressesAsync(endPoint.Host, cancellationToken);
        Socket socket = await Sockets.Connect(addresses, endPoint.Port, connectionAttemptDelay, cancellationToken);
        if (OperatingSystem.IsLinux())
            socket.SetRawSocketOption((int)SocketOptionLevel.Tcp, TcpUserTimeout, BitConverter.GetBytes(MaxUnacknowledgedTime));
        return new NetworkStream(socket, ownsSocket: true);
    }
}

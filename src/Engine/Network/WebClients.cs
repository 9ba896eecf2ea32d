using System.Net;
using System.Net.Sockets;
using System.Security.Authentication;

namespace Engine;

/// <summary>
/// Creates the clients for HTTP requests. They send a User-Agent header, because some servers reject requests without one. The
/// size of responses in memory is limited, but the duration of requests is not.
/// </summary>
public static class WebClients
{
    /// <summary>
    /// The time to wait for a connection to an address before the next one is also tried. Most servers are reachable at their
    /// first address.
    /// </summary>
    static readonly TimeSpan lead = TimeSpan.FromMilliseconds(250);

    /// <summary>The number of the Linux socket option TCP_USER_TIMEOUT.</summary>
    const int UserTimeout = 18;

    /// <summary>
    /// The time in milliseconds after which a connection fails if sent data is not acknowledged. When the computer gets a new IP
    /// address, its old connections stop working, but by default the system only notices this after 15 minutes.
    /// </summary>
    const int LongestSilence = 60_000;

    public static HttpClient Create(SocketsHttpHandler handler)
    {
        handler.ConnectCallback = Connect;
#pragma warning disable RS0030 // The only allowed place.
        return new(handler)
#pragma warning restore RS0030
        {
            Timeout = Timeout.InfiniteTimeSpan,
            MaxResponseContentBufferSize = Limits.WebAnswer.Most,
            DefaultRequestHeaders = { UserAgent = { new(Application.identifier, Application.version) } },
        };
    }

    /// <summary>Returns the message of an exception, or of its cause if the exception itself is too general.</summary>
    public static string Describe(Exception fault) =>
        fault is HttpRequestException { InnerException: { } cause and (IOException or AuthenticationException) }
            ? cause.Message
            : fault.Message;

    static async ValueTask<Stream> Connect(SocketsHttpConnectionContext context, CancellationToken stop)
    {
        DnsEndPoint host = context.DnsEndPoint;
        // Dns.GetHostAddressesAsync rejects 0.0.0.0, which is often used as the address of servers on the same computer.
        IPAddress[] addresses = IPAddress.TryParse(host.Host, out var only)
            ? [only]
            : await Dns.GetHostAddressesAsync(host.Host, stop);
        Socket socket = await Sockets.Connect(addresses, host.Port, lead, stop);
        if (OperatingSystem.IsLinux())
            socket.SetRawSocketOption((int)SocketOptionLevel.Tcp, UserTimeout, BitConverter.GetBytes(LongestSilence));
        return new NetworkStream(socket, ownsSocket: true);
    }
}

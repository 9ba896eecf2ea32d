using System.Net;
using System.Net.Sockets;
using System.Security.Authentication;

namespace Engine;

/// <summary>
/// Makes what asks web servers: it says who asks, since some give nothing otherwise. Only what is kept in memory of an answer has a limit,
/// not the time.
/// </summary>
public static class WebClients
{
    /// <summary>Most servers are well reached by their first address.</summary>
    static readonly TimeSpan lead = TimeSpan.FromMilliseconds(250);

    /// <summary>TCP_USER_TIMEOUT of Linux.</summary>
    const int UserTimeout = 18;

    /// <summary>
    /// So many milliseconds what was sent may stay without a sign that it has arrived. When the machine has got another address, nothing
    /// arrives any more over connections from before, and the system would notice it after a quarter of an hour.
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

    /// <summary>What went wrong, in words. Where the fault itself only says that something did, the one behind it knows more.</summary>
    public static string Describe(Exception fault) =>
        fault is HttpRequestException { InnerException: { } cause and (IOException or AuthenticationException) }
            ? cause.Message
            : fault.Message;

    static async ValueTask<Stream> Connect(SocketsHttpConnectionContext context, CancellationToken stop)
    {
        DnsEndPoint host = context.DnsEndPoint;
        // The look-up refuses 0.0.0.0, by which servers on this machine like to be called.
        IPAddress[] addresses = IPAddress.TryParse(host.Host, out var only)
            ? [only]
            : await Dns.GetHostAddressesAsync(host.Host, stop);
        Socket socket = await Sockets.Connect(addresses, host.Port, lead, stop);
        if (OperatingSystem.IsLinux())
            socket.SetRawSocketOption((int)SocketOptionLevel.Tcp, UserTimeout, BitConverter.GetBytes(LongestSilence));
        return new NetworkStream(socket, ownsSocket: true);
    }
}

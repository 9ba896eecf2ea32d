using System.Net;
using System.Net.Sockets;

namespace Engine;

/// <summary>Makes what asks web servers: it says who asks, since some give nothing otherwise, and sets no limit to the time.</summary>
public static class WebClients
{
    /// <summary>Most servers are well reached by their first address.</summary>
    static readonly TimeSpan lead = TimeSpan.FromMilliseconds(250);

    public static HttpClient Create(SocketsHttpHandler handler)
    {
        handler.ConnectCallback = Connect;
        return new(handler)
        {
            Timeout = Timeout.InfiniteTimeSpan,
            DefaultRequestHeaders = { UserAgent = { new(Application.identifier, Application.version) } },
        };
    }

    static async ValueTask<Stream> Connect(SocketsHttpConnectionContext context, CancellationToken stop)
    {
        var host = context.DnsEndPoint;
        // The look-up refuses 0.0.0.0, by which servers on this machine like to be called.
        IPAddress[] addresses = IPAddress.TryParse(host.Host, out var only)
            ? [only]
            : await Dns.GetHostAddressesAsync(host.Host, stop);
        return new NetworkStream(await Sockets.Connect(addresses, host.Port, lead, stop), ownsSocket: true);
    }
}

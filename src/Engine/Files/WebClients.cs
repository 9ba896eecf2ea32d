using System.Net;
using System.Net.Sockets;

namespace Engine;

/// <summary>Makes what asks web servers: it says who asks, since some give nothing otherwise, and sets no limit to the time.</summary>
public static class WebClients
{
    /// <summary>So long an address has the first word before the next one is tried as well.</summary>
    static readonly TimeSpan patience = TimeSpan.FromMilliseconds(250);

    public static HttpClient Create(SocketsHttpHandler handler)
    {
        handler.ConnectCallback = Connect;
        return new(handler)
        {
            Timeout = Timeout.InfiniteTimeSpan,
            DefaultRequestHeaders = { UserAgent = { new(Application.identifier, Application.version) } },
        };
    }

    /// <summary>Takes the address of a host that answers first. In many homes those of one kind lead nowhere.</summary>
    static async ValueTask<Stream> Connect(SocketsHttpConnectionContext context, CancellationToken stop)
    {
        var host = context.DnsEndPoint;
        // The look-up refuses 0.0.0.0, by which servers on this machine like to be called.
        var addresses = IPAddress.TryParse(host.Host, out var only) ? [only] : await Dns.GetHostAddressesAsync(host.Host, stop);
        using var race = CancellationTokenSource.CreateLinkedTokenSource(stop);
        var attempts = new List<Task<Socket>>();
        foreach (var address in addresses)
            attempts.Add(Connect(new(address, host.Port), attempts.LastOrDefault(), attempts.Count * patience, race.Token));

        Socket? first = null;
        Exception fault = new SocketException((int)SocketError.HostNotFound);
        await foreach (var attempt in Task.WhenEach(attempts))
        {
            try
            {
                var socket = await attempt;
                if (first is not null)
                    socket.Dispose();
                first ??= socket;
                await race.CancelAsync();
            }
            catch (Exception e) when (e is SocketException or OperationCanceledException)
            {
                fault = e;
            }
        }
        return first is not null ? new NetworkStream(first, ownsSocket: true) : throw fault;
    }

    static async Task<Socket> Connect(IPEndPoint place, Task? before, TimeSpan wait, CancellationToken stop)
    {
        if (before is not null)
            await Task.WhenAny(before, Task.Delay(wait, stop));
        stop.ThrowIfCancellationRequested();
        // Already this fails for an address of a kind that the system does not speak.
        var socket = new Socket(place.AddressFamily, SocketType.Stream, ProtocolType.Tcp) { NoDelay = true };
        try
        {
            await socket.ConnectAsync(place, stop);
            return socket;
        }
        catch
        {
            socket.Dispose();
            throw;
        }
    }
}

using System.Net;
using System.Net.Sockets;

namespace Engine;

/// <summary>
/// Connects to a server by trying its addresses, because some of them may be unreachable, such as IPv6 addresses in many homes.
/// </summary>
public static class Sockets
{
    /// <param name="lead">The time to wait for a connection before the next address is also tried.</param>
    public static async Task<Socket> Connect(IPAddress[] addresses, int port, TimeSpan lead, CancellationToken stop)
    {
        using var race = CancellationTokenSource.CreateLinkedTokenSource(stop);
        var attempts = new List<Task<Socket>>();
        foreach (IPAddress address in addresses)
            attempts.Add(Connect(new(address, port), attempts.LastOrDefault(), attempts.Count * lead, race.Token));

        Socket? first = null;
        Exception fault = new SocketException((int)SocketError.HostNotFound);
        await foreach (var attempt in Task.WhenEach(attempts))
        {
            try
            {
                Socket socket = await attempt;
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
        return first ?? throw fault;
    }

    static async Task<Socket> Connect(IPEndPoint place, Task? before, TimeSpan wait, CancellationToken stop)
    {
        if (before is not null)
            await Task.WhenAny(before, Task.Delay(wait, stop));
        stop.ThrowIfCancellationRequested();
        // The constructor already fails if the system does not support the type of the address.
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

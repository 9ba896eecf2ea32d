using System.Net;
using System.Net.Sockets;

namespace Engine;

/// <summary>
/// Connects to a server by trying its addresses, because some of them may be unreachable, such as IPv6 addresses in many homes.
/// </summary>
public static class Sockets
{
    /// <param name="attemptDelay">The time to wait for a connection before the next address is also tried.</param>
    public static async Task<Socket> Connect(
        IPAddress[] addresses,
        int port,
        TimeSpan attemptDelay,
        CancellationToken cancellationToken
    )
    {
        using var attemptCancellation = CancellationTokenSource.CreateLinkedTokenSource(cancellationToken);
        var attempts = new List<Task<Socket>>();
        foreach (IPAddress address in addresses)
            attempts.Add(
                Connect(new(address, port), attempts.LastOrDefault(), attempts.Count * attemptDelay, attemptCancellation.Token)
            );

        Socket? connectedSocket = null;
        Exception lastError = new SocketException((int)SocketError.HostNotFound);
        await foreach (var attempt in Task.WhenEach(attempts))
        {
            try
            {
                Socket socket = await attempt;
                if (connectedSocket is not null)
                    socket.Dispose();
                connectedSocket ??= socket;
                await attemptCancellation.CancelAsync();
            }
            catch (Exception e) when (e is SocketException or OperationCanceledException)
            {
                lastError = e;
            }
        }
        return connectedSocket ?? throw lastError;
    }

    static async Task<Socket> Connect(
        IPEndPoint endPoint,
        Task? previousAttempt,
        TimeSpan maxWait,
        CancellationToken cancellationToken
    )
    {
        if (previousAttempt is not null)
            await Task.WhenAny(previousAttempt, Task.Delay(maxWait, cancellationToken));
        cancellationToken.ThrowIfCancellationRequested();
        // The constructor already fails if the system does not support the type of the address.
        var socket = new Socket(endPoint.AddressFamily, SocketType.Stream, ProtocolType.Tcp) { NoDelay = true };
        try
        {
            await socket.ConnectAsync(endPoint, cancellationToken);
            return socket;
        }
        catch
        {
            socket.Dispose();
            throw;
        }
    }
}

using System.Net;
using System.Net.Sockets;
using Engine;

namespace Modules.GameServer.Connection;

/// <summary>The result of a connection attempt: the connected socket, or the error.</summary>
readonly record struct HostAnswer(ServerHost Host, IPAddress? Address, Socket? Socket, SocketError Error);

/// <summary>
/// Finds a reachable host. Names are resolved and connections are established in the background. The owner must poll for the
/// result.
/// </summary>
sealed class HostConnector(ZKClientOptions options, ConnectionLog log)
{
    readonly IReadOnlyList<ServerHost> hosts = options.Hosts;
    readonly ConnectStrategy strategy = options.ConnectStrategy;
    Task<HostAnswer>? attempt;
    CancellationTokenSource? cancellation;
    IReadOnlyList<ServerHost> tried = [];
    int next;
    long startedAt;

    public void Start(long now)
    {
        next = 0;
        Try(strategy == ConnectStrategy.Parallel ? hosts : [hosts[next++]], now);
    }

    void Try(IReadOnlyList<ServerHost> these, long now)
    {
        (tried, startedAt) = (these, now);
        foreach (ServerHost host in these)
            log.Write(
                ConnectionLogLevel.Debug,
                $"use multi-host, connect strategy:{(int)strategy}, try connect {host.Name}:{host.TcpPort}:{host.UdpPort}"
            );
        cancellation = new();
        CancellationToken cancel = cancellation.Token;
        attempt = Task.Run(() => FirstOf(these, cancel));
    }

    /// <summary>
    /// Returns the state of the attempt: <see cref="ZKClientError.NoData"/> while it is running, Ok and the connected host after
    /// a success, or an error if no host can be reached.
    /// </summary>
    public ZKClientError Poll(long now, out HostAnswer answer)
    {
        answer = default;
        ZKClientError error;
        if (attempt is { IsCompleted: true })
        {
            answer = attempt.Result;
            attempt = null;
            if (answer.Socket is not null)
            {
                log.Write(
                    ConnectionLogLevel.Debug,
                    $"multi-host connected, use {answer.Host.Name}:{answer.Host.TcpPort}:{answer.Host.UdpPort}."
                );
                return ZKClientError.Ok;
            }
            log.Write(ConnectionLogLevel.Error, $"socket error: {answer.Error}.");
            error = IsUnknownName(answer.Error) ? ZKClientError.Resolution : ZKClientError.Connection;
        }
        else if (!options.IsTooLong(now - startedAt))
            return ZKClientError.NoData;
        else
        {
            foreach (ServerHost host in tried)
                log.Write(ConnectionLogLevel.Error, $"connection timed out, host: {host.Name}, port: {host.TcpPort}.");
            error = ZKClientError.ConnectionTimeout;
        }

        Cancel();
        if (strategy == ConnectStrategy.OneAfterAnother && next < hosts.Count)
        {
            Try([hosts[next++]], now);
            return ZKClientError.NoData;
        }
        log.Write(
            ConnectionLogLevel.Error,
            $"{(strategy == ConnectStrategy.Parallel ? "all host connect failed." : "host polling finish.")}"
        );
        return error;
    }

    static bool IsUnknownName(SocketError error) =>
        error is SocketError.HostNotFound or SocketError.NoData or SocketError.TryAgain or SocketError.NoRecovery;

    /// <summary>Cancels the attempt. If a connection is established nevertheless, it is closed.</summary>
    public void Cancel()
    {
        cancellation?.Cancel();
        attempt?.ContinueWith(late => late.Result.Socket?.Dispose(), TaskContinuationOptions.OnlyOnRanToCompletion);
        (attempt, cancellation) = (null, null);
    }

    static async Task<HostAnswer> Connect(ServerHost host, CancellationToken cancel)
    {
        try
        {
            IPAddress[] addresses = await Dns.GetHostAddressesAsync(host.Name, cancel);
            Socket socket = await Sockets.Connect([.. addresses.Take(ServerHost.Most)], host.TcpPort, TimeSpan.Zero, cancel);
            return new(host, ((IPEndPoint)socket.RemoteEndPoint!).Address, socket, SocketError.Success);
        }
        // An ArgumentException means an address that belongs to no specific host, such as 0.0.0.0.
        catch (Exception e) when (e is SocketException or OperationCanceledException or ArgumentException)
        {
            return new(host, null, null, (e as SocketException)?.SocketErrorCode ?? SocketError.HostNotFound);
        }
    }

    /// <summary>
    /// Connects to all hosts at the same time and returns the first success, or the last error if there is none.
    /// </summary>
    static async Task<HostAnswer> FirstOf(IEnumerable<ServerHost> hosts, CancellationToken cancel)
    {
        using var race = CancellationTokenSource.CreateLinkedTokenSource(cancel);
        HostAnswer first = new(default, null, null, SocketError.HostNotFound);
        await foreach (Task<HostAnswer> finished in Task.WhenEach(hosts.Select(host => Connect(host, race.Token))))
        {
            HostAnswer answer = await finished;
            if (first.Socket is not null)
                answer.Socket?.Dispose();
            else
                first = answer;
            if (first.Socket is not null)
                await race.CancelAsync();
        }
        return first;
    }
}

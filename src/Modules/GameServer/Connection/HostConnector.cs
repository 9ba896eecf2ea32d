using System.Net;
using System.Net.Sockets;
using Engine;

namespace Modules.GameServer.Connection;

/// <summary>The result of a connection attempt: the connected socket, or the error.</summary>
readonly record struct HostConnectResult(ServerHost Host, IPAddress? Address, Socket? Socket, SocketError Error);

/// <summary>
/// Finds a reachable host. Names are resolved and connections are established in the background. The owner must poll for the
/// result.
/// </summary>
sealed class HostConnector(ZKClientOptions options, ConnectionLog log)
{
    readonly IReadOnlyList<ServerHost> hosts = options.Hosts;
    readonly ConnectStrategy strategy = options.ConnectStrategy;
    Task<HostConnectResult>? attempt;
    CancellationTokenSource? cancellation;
    IReadOnlyList<ServerHost> currentHosts = [];
    int nextIndex;
    long startTime;

    public void Start(long now)
    {
        nextIndex = 0;
        TryHosts(strategy == ConnectStrategy.Parallel ? hosts : [hosts[nextIndex++]], now);
    }

    void TryHosts(IReadOnlyList<ServerHost> candidates, long now)
    {
        (currentHosts, startTime) = (candidates, now);
        foreach (ServerHost host in candidates)
            log.Write(
                ConnectionLogLevel.Debug,
                $"use multi-host, connect strategy:{(int)strategy}, try connect {host.Name}:{host.TcpPort}:{host.UdpPort}"
            );
        cancellation = new();
        CancellationToken cancellationToken = cancellation.Token;
        attempt = Task.Run(() => ConnectToFirst(candidates, cancellationToken));
    }

    /// <summary>
    /// Returns the state of the attempt: <see cref="ZKClientError.NoData"/> while it is running, Ok and the connected host after
    /// a success, or an error if no host can be reached.
    /// </summary>
    public ZKClientError Poll(long now, out HostConnectResult result)
    {
        result = default;
        ZKClientError error;
        if (attempt is { IsCompleted: true })
        {
            result = attempt.Result;
            attempt = null;
            if (result.Socket is not null)
            {
                log.Write(
                    ConnectionLogLevel.Debug,
                    $"multi-host connected, use {result.Host.Name}:{result.Host.TcpPort}:{result.Host.UdpPort}."
                );
                return ZKClientError.Ok;
            }
            log.Write(ConnectionLogLevel.Error, $"socket error: {result.Error}.");
            error = IsResolutionError(result.Error) ? ZKClientError.Resolution : ZKClientError.Connection;
        }
        else if (!options.IsTimedOut(now - startTime))
            return ZKClientError.NoData;
        else
        {
            foreach (ServerHost host in currentHosts)
                log.Write(ConnectionLogLevel.Error, $"connection timed out, host: {host.Name}, port: {host.TcpPort}.");
            error = ZKClientError.ConnectionTimeout;
        }

        Cancel();
        if (strategy == ConnectStrategy.Sequential && nextIndex < hosts.Count)
        {
            TryHosts([hosts[nextIndex++]], now);
            return ZKClientError.NoData;
        }
        log.Write(
            ConnectionLogLevel.Error,
            $"{(strategy == ConnectStrategy.Parallel ? "all host connect failed." : "host polling finish.")}"
        );
        return error;
    }

    static bool IsResolutionError(SocketError error) =>
        error is SocketError.HostNotFound or SocketError.NoData or SocketError.TryAgain or SocketError.NoRecovery;

    /// <summary>Cancels the attempt. If a connection is established nevertheless, it is closed.</summary>
    public void Cancel()
    {
        cancellation?.Cancel();
        attempt?.ContinueWith(task => task.Result.Socket?.Dispose(), TaskContinuationOptions.OnlyOnRanToCompletion);
        (attempt, cancellation) = (null, null);
    }

    static async Task<HostConnectResult> Connect(ServerHost host, CancellationToken cancellationToken)
    {
        try
        {
            IPAddress[] addresses = await Dns.GetHostAddressesAsync(host.Name, cancellationToken);
            Socket socket = await Sockets.Connect(
                [.. addresses.Take(ServerHost.MaxAddresses)],
                host.TcpPort,
                TimeSpan.Zero,
                cancellationToken
            );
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
    static async Task<HostConnectResult> ConnectToFirst(IEnumerable<ServerHost> hosts, CancellationToken cancellationToken)
    {
        using var linkedSource = CancellationTokenSource.CreateLinkedTokenSource(cancellationToken);
        HostConnectResult result = new(default, null, null, SocketError.HostNotFound);
        await foreach (Task<HostConnectResult> task in Task.WhenEach(hosts.Select(host => Connect(host, linkedSource.Token))))
        {
            HostConnectResult hostResult = await task;
            if (result.Socket is not null)
                hostResult.Socket?.Dispose();
            else
                result = hostResult;
            if (result.Socket is not null)
                await linkedSource.CancelAsync();
        }
        return result;
    }
}

using System.Collections.Concurrent;
using System.Globalization;
using System.Net;
using System.Net.Sockets;

namespace Modules.Dido;

/// <summary>
/// Resolves host and service names. The system's lookup blocks, so it runs on another thread. The event loop calls the callback,
/// unless the resolver is disposed before.
/// </summary>
sealed class Resolver : IDisposable
{
    /// <summary>The pending lookups of the system. Concurrent requests for the same names share one lookup.</summary>
    static readonly ConcurrentDictionary<(string Host, string Service), Task<(IPEndPoint[], ErrorCode)>> pendingLookups = new();

    readonly _IOContext loop;
    bool isPending = true;

    /// <summary>Starts a lookup. The callback is called once, with an error or with at least one endpoint.</summary>
    public Resolver(_IOContext loop, string host, string service, Action<ErrorCode, IPEndPoint[]> callback)
    {
        this.loop = loop;
        loop.BeginWork();
        loop.EnableOtherThreads();
        Task.Run(async () =>
        {
            var (endpoints, error) = await pendingLookups.GetOrAdd((host, service), StartLookup);
            pendingLookups.TryRemove((host, service), out _);
            loop.PostFromOtherThread(() =>
            {
                if (!isPending)
                    return;
                Dispose();
                callback(error, endpoints);
            });
        });
    }

    public void Dispose()
    {
        if (isPending)
            loop.EndWork();
        isPending = false;
    }

    /// <summary>
    /// Runs a lookup on a separate thread. A name server that does not respond blocks the thread for many seconds, and other
    /// tasks need the threads of the pool.
    /// </summary>
    static Task<(IPEndPoint[], ErrorCode)> StartLookup((string Host, string Service) names) =>
        Task.Factory.StartNew(
            () => (Resolve(names.Host, names.Service, out ErrorCode error), error),
            CancellationToken.None,
            TaskCreationOptions.LongRunning,
            TaskScheduler.Default
        );

    /// <summary>Resolves the names on the calling thread.</summary>
    public static IPEndPoint[] Resolve(string host, string service, out ErrorCode error)
    {
        error = new(NetworkErrors.ServiceNotFound, ErrorCategory.AddrInfo);
        if (!ServicePorts.TryFind(service, out int port))
            return [];
        try
        {
            error = default;
            // The system's lookup rejects "0.0.0.0" and "::", on which servers listen.
            IPAddress[] addresses = IPAddress.TryParse(host, out var address) ? [address] : Dns.GetHostAddresses(host);
            // Sort IPv4 addresses with a route to the front. Most local servers listen only on IPv4, although "localhost" stands
            // for IPv6, too. Many home networks have IPv6 addresses, but no IPv6 connection.
            return
            [
                .. addresses
                    .OrderBy(address => address.AddressFamily == AddressFamily.InterNetworkV6 || !HasRoute(address))
                    .Select(address => new IPEndPoint(address, port)),
            ];
        }
        catch (SocketException e)
        {
            error = SystemErrors.ToErrorCode(e.SocketErrorCode);
        }
        catch (ArgumentException)
        {
            // The name is too long.
            error = SystemErrors.ToErrorCode(SocketError.HostNotFound);
        }
        return [];
    }

    static bool HasRoute(IPAddress address)
    {
        try
        {
            // Connecting a UDP socket sends nothing.
            using var probe = new Socket(address.AddressFamily, SocketType.Dgram, ProtocolType.Udp);
            probe.Connect(address, 9);
            return true;
        }
        catch (SocketException)
        {
            return false;
        }
    }

    public static string FormatPort(int port) => port.ToString(CultureInfo.InvariantCulture);
}

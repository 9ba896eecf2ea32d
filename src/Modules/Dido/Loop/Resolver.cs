using System.Collections.Concurrent;
using System.Globalization;
using System.Net;
using System.Net.Sockets;

namespace Modules.Dido;

/// <summary>
/// Finds the addresses behind host and service names. The system's look-up blocks, so it runs on another thread; the answer
/// runs in the loop, unless the resolver is disposed before.
/// </summary>
sealed class Resolver : IDisposable
{
    /// <summary>What the system has not answered yet. Who asks the same meanwhile shares the answer.</summary>
    static readonly ConcurrentDictionary<(string Host, string Service), Task<(IPEndPoint[], ErrorCode)>> questions = new();

    readonly _IOContext loop;
    bool pending = true;

    /// <summary>Calls back once, with an error or at least one endpoint.</summary>
    public Resolver(_IOContext loop, string host, string service, Action<ErrorCode, IPEndPoint[]> done)
    {
        this.loop = loop;
        loop.BeginWork();
        loop.ExpectOtherThreads();
        Task.Run(async () =>
        {
            var (found, error) = await questions.GetOrAdd((host, service), Ask);
            questions.TryRemove((host, service), out _);
            loop.PostFromOtherThread(() =>
            {
                if (!pending)
                    return;
                Dispose();
                done(error, found);
            });
        });
    }

    public void Dispose()
    {
        if (pending)
            loop.EndWork();
        pending = false;
    }

    /// <summary>
    /// A name server that does not answer keeps a thread for many seconds. It gets one of its own, since others work with those of
    /// the pool.
    /// </summary>
    static Task<(IPEndPoint[], ErrorCode)> Ask((string Host, string Service) names) =>
        Task.Factory.StartNew(
            () => (Resolve(names.Host, names.Service, out ErrorCode error), error),
            CancellationToken.None,
            TaskCreationOptions.LongRunning,
            TaskScheduler.Default
        );

    /// <summary>Looks the names up on the calling thread.</summary>
    public static IPEndPoint[] Resolve(string host, string service, out ErrorCode error)
    {
        error = new(NetworkErrors.ServiceNotFound, ErrorCategory.AddrInfo);
        if (!Services.TryFind(service, out int port))
            return [];
        try
        {
            error = default;
            // The system's look-up refuses "0.0.0.0" and "::", where servers listen.
            IPAddress[] addresses = IPAddress.TryParse(host, out var address) ? [address] : Dns.GetHostAddresses(host);
            // Most servers on this machine listen on IPv4 only, while "localhost" names both; and in many homes IPv6 leads nowhere.
            return
            [
                .. addresses
                    .OrderBy(address => address.AddressFamily == AddressFamily.InterNetworkV6 || !HasRoute(address))
                    .Select(address => new IPEndPoint(address, port)),
            ];
        }
        catch (SocketException e)
        {
            error = SystemErrors.From(e.SocketErrorCode);
        }
        catch (ArgumentException)
        {
            // Too long for a name.
            error = SystemErrors.From(SocketError.HostNotFound);
        }
        return [];
    }

    static bool HasRoute(IPAddress address)
    {
        try
        {
            // This sends nothing.
            using var probe = new Socket(address.AddressFamily, SocketType.Dgram, ProtocolType.Udp);
            probe.Connect(address, 9);
            return true;
        }
        catch (SocketException)
        {
            return false;
        }
    }

    public static string Service(int port) => port.ToString(CultureInfo.InvariantCulture);
}

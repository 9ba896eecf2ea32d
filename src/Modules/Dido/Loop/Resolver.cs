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
    readonly _IOContext loop;
    bool pending = true;

    /// <summary>Calls back once, with an error or at least one endpoint.</summary>
    public Resolver(_IOContext loop, string host, string service, Action<ErrorCode, IPEndPoint[]> done)
    {
        this.loop = loop;
        loop.BeginWork();
        loop.ExpectOtherThreads();
        ThreadPool.QueueUserWorkItem(_ =>
        {
            var found = Resolve(host, service, out var error);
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
            // Most servers on this machine listen on IPv4 only, while "localhost" names both.
            return
            [
                .. addresses
                    .OrderBy(address => address.Equals(IPAddress.IPv6Loopback))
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

    public static string Service(int port) => port.ToString(CultureInfo.InvariantCulture);
}

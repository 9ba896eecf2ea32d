using System.Globalization;

namespace Modules.GameServer.Connection;

/// <summary>An address of the game server: a host name or IP address with its ports.</summary>
readonly record struct ServerHost(string Name, ushort TcpPort, ushort UdpPort)
{
    const int MaxNameLength = 127;

    /// <summary>The maximum number of hosts that a connection tries, and of IP addresses for each host.</summary>
    public const int MaxAddresses = 10;

    /// <summary>
    /// Parses "host:port:udpPort;host:port;...". Invalid entries are logged and skipped. Only the first
    /// <see cref="MaxAddresses"/> hosts are returned.
    /// </summary>
    public static List<ServerHost> ParseList(string text, ConnectionLog log)
    {
        var hosts = new List<ServerHost>();
        foreach (string entry in text.Split(';', StringSplitOptions.RemoveEmptyEntries))
        {
            if (!TryParse(entry, out ServerHost host))
                log.Write(ConnectionLogLevel.Error, $"ZKClientSocketResolve parse adder failed, adder:{entry}");
            else if (hosts.Count < MaxAddresses)
                hosts.Add(host);
        }
        return hosts;
    }

    static bool TryParse(string entry, out ServerHost host)
    {
        host = default;
        if (!TryRemovePort(entry, out string name, out ushort lastPort))
            return false;
        if (!name.Contains(':'))
            host = new(name, lastPort, 0);
        else if (TryRemovePort(name, out string hostName, out ushort firstPort))
            host = new(hostName, firstPort, lastPort);
        return host.Name is { Length: <= MaxNameLength };
    }

    /// <summary>Removes the port from the end of a text. Characters after the digits of the port are ignored.</summary>
    static bool TryRemovePort(string text, out string remainder, out ushort port)
    {
        int colon = text.LastIndexOf(':');
        remainder = text[..Math.Max(colon, 0)];
        ReadOnlySpan<char> digits = text.AsSpan(colon + 1);
        if (digits.IndexOfAnyExceptInRange('0', '9') is >= 0 and var end)
            digits = digits[..end];
        return ushort.TryParse(digits, NumberStyles.None, CultureInfo.InvariantCulture, out port) && colon > 0;
    }
}

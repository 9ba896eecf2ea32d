using System.Globalization;

namespace Modules.GameServer.Connection;

/// <summary>An address of the game server: a host name or IP address with its ports.</summary>
readonly record struct ServerHost(string Name, ushort TcpPort, ushort UdpPort)
{
    const int LongestName = 127;

    /// <summary>The maximum number of addresses that a connection tries.</summary>
    public const int Most = 10;

    /// <summary>Parses "host:port:udpPort;host:port;...". Invalid entries are skipped and logged.</summary>
    public static List<ServerHost> ParseList(string text, ConnectionLog log)
    {
        var hosts = new List<ServerHost>();
        foreach (string piece in text.Split(';', StringSplitOptions.RemoveEmptyEntries))
        {
            if (!TryParse(piece, out ServerHost host))
                log.Write(ConnectionLogLevel.Error, $"ZKClientSocketResolve parse adder failed, adder:{piece}");
            else if (hosts.Count < Most)
                hosts.Add(host);
        }
        return hosts;
    }

    static bool TryParse(string piece, out ServerHost host)
    {
        host = default;
        if (!TrySplit(piece, out string name, out ushort last))
            return false;
        if (!name.Contains(':'))
            host = new(name, last, 0);
        else if (TrySplit(name, out string shorter, out ushort first))
            host = new(shorter, first, last);
        return host.Name is { Length: <= LongestName };
    }

    /// <summary>Removes the port from the end of a text. Characters after the digits of the port are ignored.</summary>
    static bool TrySplit(string text, out string before, out ushort port)
    {
        int colon = text.LastIndexOf(':');
        before = text[..Math.Max(colon, 0)];
        ReadOnlySpan<char> digits = text.AsSpan(colon + 1);
        if (digits.IndexOfAnyExceptInRange('0', '9') is >= 0 and var end)
            digits = digits[..end];
        return ushort.TryParse(digits, NumberStyles.None, CultureInfo.InvariantCulture, out port) && colon > 0;
    }
}

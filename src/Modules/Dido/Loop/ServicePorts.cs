using System.Globalization;

namespace Modules.Dido;

/// <summary>Finds the ports of services such as "https".</summary>
static class ServicePorts
{
    const string ServicesFile = "/etc/services";

    static readonly Lazy<Dictionary<string, int>> portsByName = new(ReadPorts);

    /// <summary>Finds the port of a service by its name. A port number is accepted, too.</summary>
    public static bool TryFind(string service, out int port) =>
        int.TryParse(service, NumberStyles.None, CultureInfo.InvariantCulture, out port)
            ? port <= ushort.MaxValue
            : portsByName.Value.TryGetValue(service, out port);

    /// <summary>Reads the system's table of services. The names "http" and "https" work even if the table is missing.</summary>
    static Dictionary<string, int> ReadPorts()
    {
        var ports = new Dictionary<string, int>(StringComparer.OrdinalIgnoreCase) { ["http"] = 80, ["https"] = 443 };
        if (!File.Exists(ServicesFile))
            return ports;
        foreach (string line in File.ReadLines(ServicesFile))
        {
            // "https  443/tcp  www-ssl  # a comment"
            string[] columns = line.Split('#')[0].Split((char[]?)null, StringSplitOptions.RemoveEmptyEntries);
            if (columns.Length < 2 || !int.TryParse(columns[1].Split('/')[0], CultureInfo.InvariantCulture, out int port))
                continue;
            ports.TryAdd(columns[0], port);
            foreach (string alias in columns[2..])
                ports.TryAdd(alias, port);
        }
        return ports;
    }
}

using System.Net;

namespace Modules.Dido;

static class Endpoints
{
    /// <summary>An endpoint as the log shows it.</summary>
    public static string Describe(IPEndPoint? endpoint) => endpoint == null ? ":0" : $"{endpoint.Address}:{endpoint.Port}";
}

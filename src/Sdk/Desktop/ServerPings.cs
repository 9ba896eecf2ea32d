using System.Diagnostics;
using System.Net;
using System.Net.Sockets;
using System.Text.Json.Nodes;
using Engine;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.ServerPings))]

namespace Sdk.Desktop;

/// <summary>
/// Measures the time to connect to servers. All servers are tested concurrently, and each result is reported as soon as it is
/// available.
/// </summary>
sealed class ServerPings : PlatformService
{
    const double DefaultTimeout = 5;
    const double MaxTimeout = 60;

    /// <summary>
    /// Reports each result as an event. The last event has "finish" set. Without servers, only this event is raised.
    /// </summary>
    [Answers("requestPing", "requestPingWithTimeout", Event = "requestPingResult")]
    async Task<JsonObject> Ping(JsonObject param)
    {
        JsonArray servers = Json.ToArray(param["servers"]);
        // With a timeout of 0, no server could answer, and all would seem equally close.
        double seconds = DataUtils.GetDouble(param, "timeout") is > 0 and var requestedSeconds
            ? requestedSeconds
            : DefaultTimeout;
        var timeout = TimeSpan.FromSeconds(Math.Min(seconds, MaxTimeout));

        var measurements = servers
            .OfType<JsonObject>()
            .Select(server => Measure(server.DeepClone().AsObject(), timeout))
            .ToList();
        if (measurements.Count == 0)
            return new() { ["finish"] = true };
        while (true)
        {
            var completed = await Task.WhenAny(measurements);
            measurements.Remove(completed);
            JsonObject answer = await completed;
            answer["finish"] = measurements.Count == 0;
            if (measurements.Count == 0)
                return answer;
            await Platform.Raise("requestPingResult", answer);
        }
    }

    /// <summary>
    /// Measures one server. If it does not answer, its time is the full timeout, so that it does not seem to be the closest.
    /// </summary>
    static async Task<JsonObject> Measure(JsonObject server, TimeSpan timeout)
    {
        var answer = new JsonObject { ["server"] = server };
        try
        {
            var (host, port) = ParseAddress(DataUtils.GetString(server, "pingAddr"));
            using var cancellation = new CancellationTokenSource(timeout);
            // Measure only the connection, not the DNS lookup or the wait for the main thread's next frame. After a timeout, the
            // lookup continues until the system ends it.
            IPAddress[] addresses = await Dns.GetHostAddressesAsync(host)
                .WaitAsync(cancellation.Token)
                .ConfigureAwait(ConfigureAwaitOptions.ForceYielding);
            long startTime = Stopwatch.GetTimestamp();
            using Socket socket = await Sockets.Connect(addresses, port, TimeSpan.Zero, cancellation.Token);
            server["time"] = (int)Math.Ceiling(Stopwatch.GetElapsedTime(startTime).TotalMilliseconds);
        }
        catch (Exception exception)
            when (exception is SocketException or OperationCanceledException or FormatException or ArgumentException)
        {
            server["time"] = (int)timeout.TotalMilliseconds;
            answer["code"] = ErrorCode.RoleNetWorkError;
            answer["message"] = exception.Message;
        }
        return answer;
    }

    static (string Host, int Port) ParseAddress(string text) =>
        text.LastIndexOf(':') is > 0 and var colon && ushort.TryParse(text[(colon + 1)..], out ushort port)
            ? (text[..colon].Trim('[', ']'), port)
            : throw new FormatException($"\"{text}\" is not an address with a port.");
}

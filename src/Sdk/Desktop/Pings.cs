using System.Diagnostics;
using System.Net;
using System.Net.Sockets;
using System.Text.Json.Nodes;
using Engine;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.Pings))]

namespace Sdk.Desktop;

/// <summary>
/// Measures the time to connect to servers. All servers are tested concurrently, and each result is reported as soon as it is
/// available.
/// </summary>
sealed class Pings : PlatformService
{
    const double DefaultTimeout = 5;
    const double LongestTimeout = 60;

    /// <summary>Reports each result as an event. The last event has "finish" set. Without servers, it is the only one.</summary>
    [Answers("requestPing", "requestPingWithTimeout", Event = "requestPingResult")]
    async Task<JsonObject> Ping(JsonObject param)
    {
        JsonArray servers = Json.List(param["servers"]);
        // With a timeout of 0, no server could answer, and all would seem equally close.
        double seconds = DataUtils.GetDouble(param, "timeout") is > 0 and var given ? given : DefaultTimeout;
        var timeout = TimeSpan.FromSeconds(Math.Min(seconds, LongestTimeout));

        var running = servers.OfType<JsonObject>().Select(server => Measure(server.DeepClone().AsObject(), timeout)).ToList();
        if (running.Count == 0)
            return new() { ["finish"] = true };
        while (true)
        {
            var done = await Task.WhenAny(running);
            running.Remove(done);
            JsonObject answer = await done;
            answer["finish"] = running.Count == 0;
            if (running.Count == 0)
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
            var (host, port) = Address(DataUtils.GetString(server, "pingAddr"));
            using var end = new CancellationTokenSource(timeout);
            // Measure only the connection, not the DNS lookup or the wait for the main thread's next frame. After a timeout, the
            // lookup continues until the system ends it.
            IPAddress[] addresses = await Dns.GetHostAddressesAsync(host)
                .WaitAsync(end.Token)
                .ConfigureAwait(ConfigureAwaitOptions.ForceYielding);
            long start = Stopwatch.GetTimestamp();
            using Socket socket = await Sockets.Connect(addresses, port, TimeSpan.Zero, end.Token);
            server["time"] = (int)Math.Ceiling(Stopwatch.GetElapsedTime(start).TotalMilliseconds);
        }
        catch (Exception fault)
            when (fault is SocketException or OperationCanceledException or FormatException or ArgumentException)
        {
            server["time"] = (int)timeout.TotalMilliseconds;
            answer["code"] = ErrorCode.RoleNetWorkError;
            answer["message"] = fault.Message;
        }
        return answer;
    }

    static (string Host, int Port) Address(string text) =>
        text.LastIndexOf(':') is > 0 and var colon && ushort.TryParse(text[(colon + 1)..], out ushort port)
            ? (text[..colon].Trim('[', ']'), port)
            : throw new FormatException($"\"{text}\" is not an address with a port.");
}

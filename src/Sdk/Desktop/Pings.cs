using System.Diagnostics;
using System.Net;
using System.Net.Sockets;
using System.Text.Json.Nodes;
using Engine;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.Pings))]

namespace Sdk.Desktop;

/// <summary>Measures how long it takes to connect to a server. All are tried at once, and each is told as soon as it is known.</summary>
sealed class Pings : PlatformService
{
    const double DefaultTimeout = 5;
    const double LongestTimeout = 60;

    /// <summary>The last event says that it is the last; without servers there is no other.</summary>
    [Answers("requestPing", "requestPingWithTimeout", Event = "requestPingResult")]
    async Task<JsonObject> Ping(JsonObject param)
    {
        JsonArray servers = Json.List(param["servers"]);
        // In no time nobody answers, and all would seem equally near.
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

    /// <summary>A server that does not answer has taken the whole time, so that nobody finds it the nearest.</summary>
    static async Task<JsonObject> Measure(JsonObject server, TimeSpan timeout)
    {
        var answer = new JsonObject { ["server"] = server };
        try
        {
            var (host, port) = Address(DataUtils.GetString(server, "pingAddr"));
            using var end = new CancellationTokenSource(timeout);
            // How long the system looks for a name says nothing of the way there, nor does the time until the main thread's next frame. The
            // look-up does not end before the system gives it up.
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
            : throw new FormatException($"\"{text}\" is no address with a port.");
}

using System.Text.Json.Nodes;
using UNBridgeLib;

namespace SdkTests.Bridge;

/// <summary>
/// A platform side that records all messages. It supports all methods except those whose names start with "off".
/// </summary>
sealed class FakePlatform : IPlatformSide
{
    public List<JsonObject> Sent { get; } = [];

    /// <summary>Gets or sets the response to synchronous calls.</summary>
    public string Response { get; set; } = """{"code":0,"failMsg":""}""";

    /// <summary>Removes the recorded messages and returns their types and targets.</summary>
    public string TakeSent()
    {
        string sent = string.Join(", ", Sent.Select(message => $"{message["type"]} {message["target"]}"));
        Sent.Clear();
        return sent;
    }

    public void Post(string message) => Sent.Add(JsonNode.Parse(message)!.AsObject());

    public string Query(string message)
    {
        Post(message);
        if ((string)Sent[^1]["target"]! != "checkMethodEnable")
            return Response;
        string key = (string)JsonNode.Parse((string)Sent[^1]["param"]!)!["key"]!;
        return new JsonObject { ["code"] = 0, ["value"] = !key.StartsWith("off") }.ToJsonString();
    }
}

/// <summary>A clock that only advances when a test calls <see cref="Advance"/>.</summary>
sealed class ManualClock : TimeProvider
{
    readonly List<Action> timers = [];
    long elapsedTicks;

    public DateTime Now { get; set; } = new(2026, 1, 1, 0, 0, 0, DateTimeKind.Utc);

    public override long TimestampFrequency => TimeSpan.TicksPerSecond;
    public override TimeZoneInfo LocalTimeZone => TimeZoneInfo.Utc;

    public override long GetTimestamp() => elapsedTicks;

    public override DateTimeOffset GetUtcNow() => Now;

    public override ITimer CreateTimer(TimerCallback callback, object? state, TimeSpan dueTime, TimeSpan period)
    {
        timers.Add(() => callback(state));
        return new Timer();
    }

    public void Advance(int milliseconds)
    {
        elapsedTicks += milliseconds * TimeSpan.TicksPerMillisecond;
        timers.ForEach(timer => timer());
    }

    sealed class Timer : ITimer
    {
        public bool Change(TimeSpan dueTime, TimeSpan period) => true;

        public void Dispose() { }

        public ValueTask DisposeAsync() => default;
    }
}

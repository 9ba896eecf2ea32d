using System.Text.Json.Nodes;

namespace UNBridgeLib;

public delegate void OnSuccessDelegate(JsonNode? data);

public delegate void OnFailedDelegate(int code, string failMsg);

public delegate void OnTimeoutDelegate();

/// <summary>Whoever waits for an answer or listens to an event. Exactly one of the three is called for an answer.</summary>
public class BridgeCallBack
{
    public OnSuccessDelegate? OnSuccess;
    public OnFailedDelegate? OnFailed;
    public OnTimeoutDelegate? OnTimeout;

    /// <summary>When the call was registered, in ticks of 100 ns of a clock that nobody can change. Pauses move it on.</summary>
    public long AddTime;

    /// <summary>How many milliseconds the call waits; 0 or less stands for the bridge's own time.</summary>
    public long TimeoutTime;
}

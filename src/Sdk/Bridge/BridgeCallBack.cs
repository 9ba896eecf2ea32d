using System.Text.Json.Nodes;

namespace UNBridgeLib;

public delegate void OnSuccessDelegate(JsonNode? data);

public delegate void OnFailedDelegate(int code, string failMsg);

public delegate void OnTimeoutDelegate();

/// <summary>The callbacks for a request or an event. Exactly one of the three is called for each answer.</summary>
public class BridgeCallBack
{
    public OnSuccessDelegate? OnSuccess;
    public OnFailedDelegate? OnFailed;
    public OnTimeoutDelegate? OnTimeout;

    /// <summary>
    /// The time at which the call was registered, in ticks of 100 ns of a monotonic clock. It moves forward while the main thread
    /// does not run, so that pauses do not count as waiting time.
    /// </summary>
    public long AddTime;

    /// <summary>The timeout in milliseconds; 0 or less selects the default of the bridge.</summary>
    public long TimeoutTime;
}

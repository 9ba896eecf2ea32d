using System.Text.Json.Nodes;

namespace UNBridgeLib;

/// <summary>Something of the game that the platform side may call by its name.</summary>
public interface IBridgeAPI
{
    void OnCall(UNBridgeContext context, JsonNode? param);
}

/// <summary>The same as a single function.</summary>
public sealed class BridgeAPI
{
    public Action<UNBridgeContext, JsonNode?>? OnCallBridgeAPI;
}

using System.Text.Json.Nodes;

namespace UNBridgeLib;

/// <summary>A function of the game that the platform side can call by name.</summary>
public interface IBridgeAPI
{
    void OnCall(UNBridgeContext context, JsonNode? param);
}

/// <summary>A delegate that the platform side can call by name, as an alternative to <see cref="IBridgeAPI"/>.</summary>
public sealed class BridgeAPI
{
    public Action<UNBridgeContext, JsonNode?>? OnCallBridgeAPI;
}

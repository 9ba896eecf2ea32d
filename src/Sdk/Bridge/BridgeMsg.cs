/*
 * Carries one message to BridgeCore, which routes it by Source: answers find their callback by
 * CallbackId, while calls and events use Type and Target.
 */
using System.Text.Json.Nodes;

namespace UNBridgeLib;

/// <summary>A message from the platform side.</summary>
public sealed class BridgeMsg
{
    public long Id { get; init; }
    public int Type { get; init; }
    public long CallbackId { get; init; }
    public int Code { get; init; }
    public int Source { get; init; }
    public int NativeSdkVer { get; init; }
    public int PalladSdkVer => BridgeVersion.VERSION_CODE;
    /// <summary>
    /// Empty if not set; BridgeCore ignores calls and events with an empty target.
    /// </summary>
    public string Target { get; init; } = "";
    public string FailMsg { get; init; } = "";
    public JsonNode? Data { get; init; }
    public JsonNode? Param { get; init; }
}

public static class BridgeVersion
{
    /// <summary>The version of the message format.</summary>
    public const int VERSION_CODE = 1;
}

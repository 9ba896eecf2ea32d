using System.Text.Json.Nodes;

namespace UNBridgeLib;

/// <summary>
/// A call from the platform side. An <see cref="IBridgeAPI"/> uses it to return an answer, immediately or later.
/// </summary>
public sealed class UNBridgeContext(BridgeMsg msg)
{
    public BridgeMsg Msg { get; } = msg;

    public void CallBackResult(JsonNode? data = null) =>
        DesktopUtils.CallNative(Json.Serialize(MsgUtils.PacketSuccessBackMsg(Msg, data)));

    public void CallBackFailed(int code, string failMsg) =>
        DesktopUtils.CallNative(Json.Serialize(MsgUtils.PacketFailedMsg(Msg, code, failMsg)));
}

using System.Text.Json.Nodes;

namespace UNBridgeLib;

/// <summary>With this a called <see cref="IBridgeAPI"/> answers the platform side, at once or later.</summary>
public sealed class UNBridgeContext(BridgeMsg msg)
{
    public BridgeMsg Msg { get; } = msg;

    public void CallBackResult(JsonNode? data = null) =>
        DesktopUtils.CallNative(Json.Write(MsgUtils.PacketSuccessBackMsg(Msg, data)));

    public void CallBackFailed(int code, string failMsg) =>
        DesktopUtils.CallNative(Json.Write(MsgUtils.PacketFailedMsg(Msg, code, failMsg)));
}

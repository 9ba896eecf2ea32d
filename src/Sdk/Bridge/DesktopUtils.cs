using System.Text.Json.Nodes;

namespace UNBridgeLib;

/// <summary>The publisher's side of the bridge, which understands texts only.</summary>
public interface IPlatformSide
{
    /// <summary>Takes a message and returns. Whatever answers it comes later, to <see cref="UNBridge.HandleMsgFromNative"/>.</summary>
    void Post(string message);

    /// <summary>Answers at once, with code, failMsg and value.</summary>
    string Ask(string message);
}

/// <summary>Sends messages to the platform side of a desktop.</summary>
public static class DesktopUtils
{
    /// <summary>The client's own, unless a test has put another one here.</summary>
    public static IPlatformSide Platform
    {
        get => field ??= Sdk.Desktop.DesktopPlatform.Start();
        set;
    } = null!;

    public static void CallNative(int type, string target, JsonNode? param, long callbackId) =>
        CallNative(MsgUtils.PacketCallMsgV2(type, target, param, callbackId));

    public static void CallNative(string msg)
    {
        LogUtils.D("CallNative:", msg);
        Platform.Post(msg);
    }

    public static object? CallNativeSync(int type, string target, JsonNode? param) =>
        CallNativeSync(MsgUtils.PacketCallSyncMsgV2(type, target, param));

    public static object? CallNativeSync(string msg)
    {
        LogUtils.D("CallNativeSync:", msg);
        string answer = Platform.Ask(msg);
        LogUtils.D("CallNativeSync result:", answer);
        return MsgUtils.ParseResult(answer);
    }
}

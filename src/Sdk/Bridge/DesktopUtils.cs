using System.Text.Json.Nodes;
using QMSDK;
using Sdk.Desktop;

namespace UNBridgeLib;

/// <summary>The publisher's side of the bridge. It exchanges JSON text with the game.</summary>
public interface IPlatformSide
{
    /// <summary>
    /// Sends a message without waiting. Answers are passed to <see cref="UNBridge.HandleMsgFromNative"/> later.
    /// </summary>
    void Post(string message);

    /// <summary>Answers a message synchronously. The returned JSON object contains code, failMsg and value.</summary>
    string Query(string message);
}

/// <summary>Sends messages to the platform side on a desktop.</summary>
public static class DesktopUtils
{
    static Task<IPlatformSide>? platformTask;

    /// <summary>Gets or sets the platform side. Tests replace the default, which is created on first use.</summary>
    public static IPlatformSide Platform
    {
        get => field ??= (platformTask ?? Prepare()).GetAwaiter().GetResult();
        set;
    } = null!;

    /// <summary>
    /// Starts to create the platform side on another thread. This includes a first message: the JIT compilation that it triggers
    /// takes tens of milliseconds and is finished when the window opens.
    /// </summary>
    /// <param name="startLink">The link with which the player opened the game, or null.</param>
    public static Task<IPlatformSide> Prepare(string? startLink = null)
    {
        var (profile, servers) = DesktopPlatform.GetClientFiles();
        return platformTask = Task.Run<IPlatformSide>(() =>
        {
            var platform = new DesktopPlatform(profile, servers) { StartLink = startLink };
            const string RequestName = "requestiIsAvailable";
            MsgUtils.ParseResult(
                platform.Query(MsgUtils.PacketCallSyncMsgV2(BridgeCore.TYPE_CALL, RequestName, new JsonObject()))
            );
            long id = BridgeCore.Call(RequestName, null, QMUNCallbackHandler.Create<LoginResultRet>(null, ""));
            platform.Post(MsgUtils.PacketCallMsgV2(BridgeCore.TYPE_CALL, RequestName, null, id));
            SdkUtil.ToObject<LoginResultRet>(new JsonObject { ["code"] = 0 });
            return platform;
        });
    }

    /// <summary>Saves all data of the platform side. Called when the client exits.</summary>
    public static void Save()
    {
        if (platformTask is { IsCompletedSuccessfully: true, Result: DesktopPlatform platform })
            platform.Profile.Save();
    }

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
        string answer = Platform.Query(msg);
        LogUtils.D("CallNativeSync result:", answer);
        return MsgUtils.ParseResult(answer);
    }
}

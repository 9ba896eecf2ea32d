using System.Text.Json.Nodes;
using QMSDK;
using Sdk.Desktop;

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
    static Task<IPlatformSide>? prepared;

    /// <summary>The client's own, unless a test has put another one here.</summary>
    public static IPlatformSide Platform
    {
        get => field ??= (prepared ?? Prepare()).GetAwaiter().GetResult();
        set;
    } = null!;

    /// <summary>
    /// Begins to make the platform side on another thread. The first message of a run takes tens of milliseconds, as the runtime has to
    /// compile all that it passes through; they are over when the window is open.
    /// </summary>
    /// <param name="startLink">The link with which the player has opened the game.</param>
    public static Task<IPlatformSide> Prepare(string? startLink = null)
    {
        var (profile, servers) = DesktopPlatform.OwnFiles();
        return prepared = Task.Run<IPlatformSide>(() =>
        {
            var platform = new DesktopPlatform(profile, servers) { StartLink = startLink };
            const string Question = "requestiIsAvailable";
            MsgUtils.ParseResult(platform.Ask(MsgUtils.PacketCallSyncMsgV2(BridgeCore.TYPE_CALL, Question, new JsonObject())));
            long id = BridgeCore.Call(Question, null, QMUNCallbackHandler.For<LoginResultRet>(null, ""));
            platform.Post(MsgUtils.PacketCallMsgV2(BridgeCore.TYPE_CALL, Question, null, id));
            SdkUtil.ToObject<LoginResultRet>(new JsonObject { ["code"] = 0 });
            return platform;
        });
    }

    /// <summary>Returns when all is stored that the platform side remembers. For the end of the client.</summary>
    public static void Save()
    {
        if (prepared is { IsCompletedSuccessfully: true, Result: DesktopPlatform platform })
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
        string answer = Platform.Ask(msg);
        LogUtils.D("CallNativeSync result:", answer);
        return MsgUtils.ParseResult(answer);
    }
}

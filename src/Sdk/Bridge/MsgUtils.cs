using System.Text.Json;
using System.Text.Json.Nodes;

namespace UNBridgeLib;

/// <summary>
/// Creates and parses messages. Messages to the platform side have format version 2, in which the parameters are a string that
/// contains JSON. Version 1, in which they are an object, is for web pages.
/// </summary>
/// <remarks>The public methods are part of the published interface. Keep them, even if they have no caller.</remarks>
public static class MsgUtils
{
    /// <summary>Returns a message ID: the local time in ticks of 100 ns.</summary>
    public static long GetMsgId() => BridgeCore.Clock.GetLocalNow().Ticks;

    public static long GetCallBackId() => GetMsgId();

    public static string PacketCallMsgV2(int type, string target, JsonNode? param, long callbackId) =>
        Json.Serialize(
            new JsonObject
            {
                ["pallad_sdk_ver"] = BridgeVersion.VERSION_CODE,
                ["msg_id"] = GetMsgId(),
                ["source"] = BridgeCore.SOURCE_PALLAD,
                ["type"] = type,
                ["target"] = target,
                ["callback_id"] = Math.Max(callbackId, 0),
                ["param"] = param is null ? "" : Json.Serialize(param),
            }
        );

    public static string PacketCallSyncMsgV2(int type, string target, JsonNode? param) => PacketCallMsgV2(type, target, param, 0);

    public static JsonObject PacketCallMsg(int type, string target, JsonNode? param, long callbackId)
    {
        var message = new JsonObject
        {
            ["pallad_sdk_ver"] = BridgeVersion.VERSION_CODE,
            ["msg_id"] = GetMsgId(),
            ["source"] = BridgeCore.SOURCE_PALLAD,
            ["type"] = type,
            ["target"] = target,
        };
        if (callbackId > 0)
            message["callback_id"] = callbackId;
        return AddValue(message, "param", param);
    }

    public static JsonObject PacketCallSyncMsg(int type, string target, JsonNode? param) =>
        AddValue(
            new()
            {
                ["pallad_sdk_ver"] = BridgeVersion.VERSION_CODE,
                ["msg_id"] = GetMsgId(),
                ["type"] = type,
                ["source"] = BridgeCore.SOURCE_PALLAD,
                ["target"] = target,
            },
            "param",
            param
        );

    public static JsonObject PacketEventMsg(string target, JsonNode? data)
    {
        var message = new JsonObject
        {
            ["pallad_sdk_ver"] = BridgeVersion.VERSION_CODE,
            ["msg_id"] = GetMsgId(),
            ["type"] = BridgeCore.TYPE_EVENT,
            ["target"] = target,
        };
        AddValue(message, "data", data);
        message["code"] = BridgeCore.SUCCESS;
        message["failMsg"] = null;
        message["source"] = BridgeCore.SOURCE_PALLAD;
        return message;
    }

    /// <summary>Creates the answer to a call from the platform side.</summary>
    public static JsonObject PacketSuccessBackMsg(BridgeMsg msg, JsonNode? data) =>
        AddValue(CreateAnswer(msg, BridgeCore.SUCCESS, null), "data", data);

    public static JsonObject PacketFailedMsg(BridgeMsg msg, int code, string failMsg)
    {
        JsonObject answer = CreateAnswer(msg, code, failMsg);
        answer["data"] = null;
        return answer;
    }

    /// <summary>Parses a message. Throws a <see cref="JsonException"/> if the text is not a JSON object.</summary>
    public static BridgeMsg ParseMsg(string json)
    {
        JsonNode message = ParseObject(json);
        return new()
        {
            Id = DataUtils.GetLong(message, "msg_id"),
            Type = DataUtils.GetInt(message, "type"),
            CallbackId = DataUtils.GetLong(message, "callback_id"),
            Code = DataUtils.GetInt(message, "code"),
            Source = DataUtils.GetInt(message, "source"),
            NativeSdkVer = DataUtils.GetInt(message, "native_sdk_ver"),
            Target = DataUtils.GetString(message, "target"),
            FailMsg = DataUtils.GetString(message, "failMsg"),
            Data = DataUtils.GetData(message, "data"),
            Param = DataUtils.GetData(message, "param"),
        };
    }

    /// <summary>
    /// Returns the value of a synchronous answer. If the answer reports an error, the error is logged and the value is still
    /// returned.
    /// </summary>
    public static object? ParseResult(string json)
    {
        JsonNode answer = ParseObject(json);
        int code = DataUtils.GetInt(answer, "code");
        if (code != BridgeCore.SUCCESS)
            LogUtils.E($"{{code:{code}],failMsg:{DataUtils.GetString(answer, "failMsg")}}}");
        return DataUtils.GetObject(answer, "value");
    }

    static JsonObject ParseObject(string json) =>
        JsonNode.Parse(json) as JsonObject ?? throw new JsonException("The message is not a JSON object.");

    static JsonObject CreateAnswer(BridgeMsg msg, int code, string? failMsg) =>
        new()
        {
            ["pallad_sdk_ver"] = BridgeVersion.VERSION_CODE,
            ["msg_id"] = msg.Id,
            ["source"] = msg.Source,
            ["type"] = msg.Type,
            ["target"] = msg.Target,
            ["callback_id"] = msg.CallbackId,
            ["code"] = code,
            ["failMsg"] = failMsg,
        };

    /// <summary>Adds a copy of a value to a message. Does nothing if the value is null.</summary>
    static JsonObject AddValue(JsonObject message, string key, JsonNode? value)
    {
        if (value is not null)
            message[key] = value.DeepClone();
        return message;
    }
}

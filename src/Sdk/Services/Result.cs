using System.Globalization;
using System.Text.Json;
using System.Text.Json.Nodes;
using Engine;
using UNBridgeLib;

namespace QSDK;

/// <summary>The result of a request. Scripts receive it with every answer.</summary>
[ScriptApi]
public sealed class Result
{
    /// <summary>
    /// 0 for success, otherwise a code from <see cref="ErrorCode"/> or a general code from
    /// <see cref="QMSDK.CallbackResult.code"/>.
    /// </summary>
    public int Error;
    public string? Message;

    /// <summary>The error code of a layer below the platform side. On a desktop, it is always 0.</summary>
    public int ExtraCode;
    public string? ExtraMessage;
    public string? AddtionalInfo;

    public Result() { }

    public Result(int errorCode) => (Error, AddtionalInfo) = (errorCode, "");

    public Result(int errorCode, string? message, string? addtionalInfo) =>
        (Error, Message, AddtionalInfo) = (errorCode, message, addtionalInfo);

    public Result(int error, string? message, int extraCode, string? extraMessage, string? addtionalInfo)
        : this(error, message, addtionalInfo) => (ExtraCode, ExtraMessage) = (extraCode, extraMessage);

    public Result(int errorCode, int extraCode, int optionalCode, string? message, string? extraMessage, string? optionalMessage)
        : this(errorCode, message, extraCode, extraMessage, null)
    {
        if (!string.IsNullOrEmpty(optionalMessage))
            AddtionalInfo = $"ExtraCode2: {optionalCode}, ExtraMessage2: {optionalMessage}";
    }

    public bool IsSuccess => Error == 0;

    /// <summary>
    /// Reads a result from an answer of the platform side. Returns null if the code or the message is missing. Throws a
    /// <see cref="FormatException"/> if a code is not a number.
    /// </summary>
    [NoVAzaviz]
    public static Result? ResultFromJson(JsonNode? value)
    {
        if (value is not JsonObject answer || !answer.ContainsKey("code") || !answer.ContainsKey("message"))
        {
            GLog.LogWarning("JsonData don't contain \"code\" or \"message\"");
            return null;
        }
        int error = GetNumber("code");
        return new(
            error,
            GetText("message"),
            GetNumber("extraErrorCode"),
            GetText("extraErrorMessage"),
            GetText("additionalInfo")
        );

        string GetText(string key) => Json.ToText(answer[key]);
        int GetNumber(string key) => answer.ContainsKey(key) ? int.Parse(GetText(key), CultureInfo.InvariantCulture) : 0;
    }

    /// <summary>
    /// Reads a result from an answer of the platform side, which is given as JSON text. Returns null if the code or the message
    /// is missing. Throws a <see cref="FormatException"/> if the text is not JSON or a code is not a number.
    /// </summary>
    public static Result? ResultFromJson(string value)
    {
        try
        {
            return ResultFromJson(JsonNode.Parse(value));
        }
        catch (JsonException exception)
        {
            throw new FormatException(exception.Message, exception);
        }
    }

    public override string ToString() => $"ErrorCode:{Error}, {Details}";

    /// <summary>Returns the result as text, including the name of the error code.</summary>
    public string ToDetailedString() => $"ErrorCode:{Error}[{InnerTools.ConvertErrorCode(Error)}], {Details}";

    string Details => $"Message:{Message}, ExtraCode:{ExtraCode}, ExtraMessage:{ExtraMessage}, AddtionalInfo:{AddtionalInfo}";
}

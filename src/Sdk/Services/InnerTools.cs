using System.Reflection;
using System.Text.Json.Nodes;
using QMSDK;

namespace QSDK;

/// <summary>Helper methods for the services.</summary>
public static class InnerTools
{
    static readonly Lazy<Dictionary<int, string>> errorCodeMap = new(() =>
        typeof(ErrorCode).GetFields().ToDictionary(field => (int)field.GetRawConstantValue()!, field => field.Name)
    );

    public static Result ConvertToResult(this CallbackResult callbackResult) =>
        new(
            callbackResult.code,
            callbackResult.message,
            callbackResult.extraErrorCode,
            callbackResult.extraErrorMessage,
            callbackResult.additionalInfo
        );

    /// <summary>Converts an answer to a result. If the answer reports success, only its message is kept.</summary>
    public static Result ConvertToPlainResult(this CallbackResult callbackResult) =>
        callbackResult.IsSuccess() ? new(ErrorCode.Success, callbackResult.message, "") : ConvertToResult(callbackResult);

    /// <summary>
    /// Reads a result as <see cref="Result.ResultFromJson(JsonNode)"/> does, but returns null if a code is not a number.
    /// </summary>
    public static Result? ConvertJsonToResult(JsonNode? value)
    {
        try
        {
            return Result.ResultFromJson(value);
        }
        catch (FormatException exception)
        {
            GLog.LogWarning("code of JsonData isn't Integer, error: " + exception.Message);
            return null;
        }
    }

    /// <summary>Returns the name of an error code, or null if the code is unknown.</summary>
    public static string? ConvertErrorCode(int code) => errorCodeMap.Value.GetValueOrDefault(code);

    /// <summary>
    /// Runs an action that calls a callback of the game. An exception is not passed on, but logged together with the names of
    /// the variables that the action has captured. This includes the exception for a missing callback, unless the action checks
    /// for null.
    /// </summary>
    public static void SafeInvoke(Action? action, bool forceAnalyze = false)
    {
        if (action is null)
            return;
        try
        {
            action();
            if (!forceAnalyze)
                return;
        }
        catch (Exception exception)
        {
            GLog.LogException(exception);
        }
        AnalyzeDelegate(action);
    }

    public static void AnalyzeDelegate(Action action)
    {
        if (Analyze(action.Target))
            GLog.LogError("A null delegate exists in this callback.");
    }

    /// <summary>
    /// Returns whether a callback is missing in an object or in the objects in its fields. Logs the names and types of the
    /// fields, but not the values, because they may contain tokens.
    /// </summary>
    public static bool Analyze(object? obj) =>
        GLog.Level != LogLevel.None && Analyze(obj, new(ReferenceEqualityComparer.Instance));

    static bool Analyze(object? obj, HashSet<object> visited)
    {
        if (obj is null)
        {
            GLog.LogInfo("The object is null.");
            return false;
        }
        if (!visited.Add(obj))
            return false;
        bool hasMissingCallback = false;
        const BindingFlags AllFields = BindingFlags.Instance | BindingFlags.Static | BindingFlags.Public | BindingFlags.NonPublic;
        foreach (FieldInfo field in obj.GetType().GetFields(AllFields))
        {
            object? value = field.GetValue(obj);
            Type type = field.FieldType;
            string description = $"Name: {field.Name} \n Type: {type} \n BaseType: {type.BaseType}";
            if (value is null)
                GLog.LogWarning(description + " \n (null)");
            else
                GLog.LogInfo(description);
            if (type.BaseType == typeof(MulticastDelegate) || type.BaseType == typeof(Delegate))
                hasMissingCallback |= value is null;
            else if (type.BaseType == typeof(object) && type != typeof(string))
                hasMissingCallback |= AnalyzeMember("an object", value, visited);
            else if (type.BaseType == typeof(CallbackResult))
                hasMissingCallback |= AnalyzeMember("a CallbackResult", value, visited);
        }
        return hasMissingCallback;
    }

    static bool AnalyzeMember(string kind, object? value, HashSet<object> visited)
    {
        GLog.LogInfo($"The above is {kind}. \n Check for more details.");
        return Analyze(value, visited);
    }

    public static void SdkMonitorEvent(string eventName, JsonObject? category) =>
        SdkUtil.SdkMonitorEvent(eventName, category, isFromPallad3: true);
}

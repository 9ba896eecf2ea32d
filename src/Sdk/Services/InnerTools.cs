using System.Reflection;
using System.Text.Json.Nodes;
using QMSDK;

namespace QSDK;

/// <summary>What all services need to answer the game.</summary>
public static class InnerTools
{
    static readonly Lazy<Dictionary<int, string>> _errorCodeMap = new(() =>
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

    /// <summary>The same, but what a success has to say beside its message is nobody's business.</summary>
    public static Result ConvertToPlainResult(this CallbackResult callbackResult) =>
        callbackResult.IsSuccess() ? new(ErrorCode.Success, callbackResult.message, "") : ConvertToResult(callbackResult);

    /// <summary>As <see cref="Result.ResultFromJson(JsonNode)"/>, but a code that is no number gives null.</summary>
    public static Result? ConvertJsonToResult(JsonNode? value)
    {
        try
        {
            return Result.ResultFromJson(value);
        }
        catch (FormatException fault)
        {
            GLog.LogWarning("code of JsonData isn't Integer, error: " + fault.Message);
            return null;
        }
    }

    /// <summary>The name of a code; null when it has none.</summary>
    public static string? ConvertErrorCode(int code) => _errorCodeMap.Value.GetValueOrDefault(code);

    /// <summary>
    /// Runs a callback of the game. A fault in it is logged, with what it was made of, and goes no further. A callback that is missing is
    /// such a fault, unless the action does without.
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
        catch (Exception fault)
        {
            GLog.LogException(fault);
        }
        AnalyzeDelegate(action);
    }

    public static void AnalyzeDelegate(Action action)
    {
        if (Analyze(action.Target))
            GLog.LogError("A null delegate exists in this callback.");
    }

    /// <summary>
    /// Looks for missing callbacks among the fields of an object and of those in it, and logs what the fields are. What they hold stays
    /// out of the log: there are tokens among it.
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
        bool found = false;
        const BindingFlags All = BindingFlags.Instance | BindingFlags.Static | BindingFlags.Public | BindingFlags.NonPublic;
        foreach (FieldInfo field in obj.GetType().GetFields(All))
        {
            object? value = field.GetValue(obj);
            Type type = field.FieldType;
            string line = $"Name: {field.Name} \n Type: {type} \n BaseType: {type.BaseType}";
            if (value is null)
                GLog.LogWarning(line + " \n (null)");
            else
                GLog.LogInfo(line);
            if (type.BaseType == typeof(MulticastDelegate) || type.BaseType == typeof(Delegate))
                found |= value is null;
            else if (type.BaseType == typeof(object) && type != typeof(string))
                found |= AnalyzeMember("an object", value, visited);
            else if (type.BaseType == typeof(CallbackResult))
                found |= AnalyzeMember("a CallbackResult", value, visited);
        }
        return found;
    }

    static bool AnalyzeMember(string kind, object? value, HashSet<object> visited)
    {
        GLog.LogInfo($"The above is {kind}. \n Check for more details.");
        return Analyze(value, visited);
    }

    public static void SdkMonitorEvent(string eventName, JsonObject? category) =>
        SdkUtil.SdkMonitorEvent(eventName, category, isFromPallad3: true);
}

using System.Text.Json;
using Logging;
using QMSDK;
using UNBridgeLib;

namespace QSDK;

public enum VoiceTag
{
    IMVoice = 1,
    ASRVoice = 2,
}

/// <summary>
/// Writes the log of the voice services and delivers their results to the game. Voice IDs come from other players, so control
/// characters are escaped.
/// </summary>
static class VoiceLog
{
    public static void LogInfo(VoiceTag tag, string message) => GLog.LogInfo($"{{{tag}}}{Printable.Escape(message)}");

    public static void LogWarning(VoiceTag tag, string message) => GLog.LogWarning($"{{{tag}}}{Printable.Escape(message)}");

    /// <summary>
    /// Logs an answer and passes its result and data to a callback. Exceptions from the callback are logged and not passed on.
    /// </summary>
    /// <param name="name">The name of the callback, for the warning that is logged if it is null.</param>
    /// <param name="logPrefix">The text before the answer in the log.</param>
    public static void Deliver<TReceiver, TData>(
        VoiceTag tag,
        TReceiver? callback,
        string name,
        string logPrefix,
        CallbackResult ret,
        TData data,
        Action<TReceiver, Result, TData> invoke
    )
        where TReceiver : Delegate =>
        Invoke(
            tag,
            callback,
            name,
            () =>
                $"{logPrefix} ,data:{Json.Serialize(JsonSerializer.SerializeToNode(data))} ,Result===={ret.ConvertToPlainResult()}",
            handler => invoke(handler, ret.ConvertToPlainResult(), data)
        );

    /// <summary>Logs an answer and passes only its result to a callback.</summary>
    public static void Deliver<TReceiver>(
        VoiceTag tag,
        TReceiver? callback,
        string name,
        string logPrefix,
        CallbackResult ret,
        Action<TReceiver, Result> invoke
    )
        where TReceiver : Delegate =>
        Invoke(
            tag,
            callback,
            name,
            () => $"{logPrefix} ,Result===={ret.ConvertToPlainResult()}",
            handler => invoke(handler, ret.ConvertToPlainResult())
        );

    public static void Invoke<TReceiver>(
        VoiceTag tag,
        TReceiver? callback,
        string name,
        Func<string> getLine,
        Action<TReceiver> invoke
    )
        where TReceiver : Delegate
    {
        if (callback is null)
        {
            LogWarning(tag, name + " is null");
            return;
        }
        LogInfo(tag, getLine());
        InnerTools.SafeInvoke(() => invoke(callback));
    }

    /// <summary>
    /// Returns the number of an enum value for the platform side. Throws a <see cref="KeyNotFoundException"/> if the value is not
    /// defined.
    /// </summary>
    public static int GetNumber<T>(T value)
        where T : struct, Enum =>
        Enum.IsDefined(value) ? (int)(object)value : throw new KeyNotFoundException($"{value} is not a valid {typeof(T).Name}.");
}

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
/// Writes the log of the voice services and delivers their results to the game. Voice IDs come from other players, so control characters
/// are escaped.
/// </summary>
static class VoiceLog
{
    public static void LogInfo(VoiceTag tag, string message) => GLog.LogInfo($"{{{tag}}}{Printable.Quote(message)}");

    public static void LogWarning(VoiceTag tag, string message) => GLog.LogWarning($"{{{tag}}}{Printable.Quote(message)}");

    /// <summary>
    /// Logs an answer and passes its result and data to a callback. Exceptions from the callback are logged and not passed on.
    /// </summary>
    /// <param name="name">The name of the callback, for the warning that is logged if it is null.</param>
    /// <param name="line">The text before the answer in the log.</param>
    public static void Deliver<TReceiver, TData>(
        VoiceTag tag,
        TReceiver? receiver,
        string name,
        string line,
        CallbackResult ret,
        TData data,
        Action<TReceiver, Result, TData> call
    )
        where TReceiver : Delegate =>
        Invoke(
            tag,
            receiver,
            name,
            () => $"{line} ,data:{Json.Write(JsonSerializer.SerializeToNode(data))} ,Result===={ret.ConvertToPlainResult()}",
            known => call(known, ret.ConvertToPlainResult(), data)
        );

    /// <summary>Logs an answer and passes only its result to a callback.</summary>
    public static void Deliver<TReceiver>(
        VoiceTag tag,
        TReceiver? receiver,
        string name,
        string line,
        CallbackResult ret,
        Action<TReceiver, Result> call
    )
        where TReceiver : Delegate =>
        Invoke(
            tag,
            receiver,
            name,
            () => $"{line} ,Result===={ret.ConvertToPlainResult()}",
            known => call(known, ret.ConvertToPlainResult())
        );

    public static void Invoke<TReceiver>(
        VoiceTag tag,
        TReceiver? receiver,
        string name,
        Func<string> line,
        Action<TReceiver> call
    )
        where TReceiver : Delegate
    {
        if (receiver is null)
        {
            LogWarning(tag, name + " is null");
            return;
        }
        LogInfo(tag, line());
        InnerTools.SafeInvoke(() => call(receiver));
    }

    /// <summary>
    /// Returns the number of an enum value for the platform side. Throws a <see cref="KeyNotFoundException"/> if the value is not
    /// defined.
    /// </summary>
    public static int Code<T>(T choice)
        where T : struct, Enum =>
        Enum.IsDefined(choice)
            ? (int)(object)choice
            : throw new KeyNotFoundException($"{choice} is not a valid {typeof(T).Name}.");
}

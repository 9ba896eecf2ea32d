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

    /// <summary>Hands an answer to who waits for it, with what it says. A fault there goes no further.</summary>
    /// <param name="name">How the receiver is called where it is missing.</param>
    /// <param name="line">How the answer is announced in the log.</param>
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

    /// <summary>The same for who only wants to know how it went.</summary>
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

    /// <summary>The number of a choice that the platform side knows.</summary>
    public static int Code<T>(T choice)
        where T : struct, Enum =>
        Enum.IsDefined(choice) ? (int)(object)choice : throw new KeyNotFoundException($"There is no {typeof(T).Name} {choice}.");
}

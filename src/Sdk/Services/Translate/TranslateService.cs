/*
 * Sends lists of texts to the platform SDK, either to check them or to translate them, and turns
 * the SDK's answers into the game's own delegate types. Callers reach the service through the
 * static accessor. The outcome comes back through the callback and not as a return value. Each
 * answer passes through Convert, which logs a failure before the game sees its Result.
 */
using QMSDK;

namespace QSDK;

/// <summary>The markup that a text may contain.</summary>
public enum TranslateMimeType
{
    /// <summary>
    /// The SDK receives these values by a numeric cast to QMTranslateMimeType: Text is 0, HTML 1
    /// and HTMLATag 2. Reordering them would change the requested type.
    /// </summary>
    Text,
    HTML,
    HTMLATag,
}

public delegate void TranslateCheckDelegate(Result result, List<bool>? checkResult);

public delegate void TranslateTranslateDelegate(Result result, List<string>? translateResult);

public interface ITranslateService : IService
{
    void Check(List<string> texts, TranslateCheckDelegate? callback);
    void Translate(List<string> texts, TranslateTranslateDelegate? callback);
    void Translate(List<string> texts, TranslateMimeType mimeType, TranslateTranslateDelegate? callback);
}

public static class Translate
{
    /// <summary>
    /// Looks the service up again on each access, and gives null when the provider returns nothing
    /// or an object of another type.
    /// </summary>
    public static ITranslateService? Service =>
        ServiceProvider.Instance.GetService(ServiceType.Translate, "") as ITranslateService;
}

/// <summary>
/// Translates texts to the player's language, and checks which texts need a translation. On a desktop, all texts are returned
/// unchanged.
/// </summary>
public sealed class TranslateService : ITranslateService
{
    readonly BaseTranslateSDK sdk = QMTranslateMgr.instance.SDK;

    public void Check(List<string> texts, TranslateCheckDelegate? callback) =>
        sdk.CheckNeedTranslateText(
            texts,
            ret => InnerTools.SafeInvoke(() => callback!(Convert(ret), ret.checkNeedTranslateTextResult))
        );

    public void Translate(List<string> texts, TranslateTranslateDelegate? callback) =>
        sdk.TranslateText(texts, ret => InnerTools.SafeInvoke(() => callback!(Convert(ret), ret.translateResult)));

    public void Translate(List<string> texts, TranslateMimeType mimeType, TranslateTranslateDelegate? callback) =>
        sdk.TranslateText(
            texts,
            (QMTranslateMimeType)mimeType,
            ret => InnerTools.SafeInvoke(() => callback!(Convert(ret), ret.translateResult))
        );

    /// <summary>
    /// Evaluated as an argument of the callback, so a failure is logged first and then still
    /// delivered. It runs inside SafeInvoke together with the callback.
    /// </summary>
    static Result Convert(CallbackResult ret)
    {
        if (!ret.IsSuccess())
            GLog.LogError(
                $"[Translate] Error occurred! ErrorCode is:{ret.code} while source error(from CallbackResult) is "
                    + $"[{ret.code}], {ret.message}"
            );
        return ret.ConvertToResult();
    }
}

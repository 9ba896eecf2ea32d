namespace QMSDK;

/// <summary>The translated texts, in the order of the request.</summary>
public sealed class TranslateRet : CallbackResult
{
    public List<string>? translateResult;
}

/// <summary>The result for each text of the request: whether its language differs from the player's.</summary>
public sealed class CheckNeedTranslateRet : CallbackResult
{
    public List<bool>? checkNeedTranslateTextResult;
}

/// <summary>The markup that a text may contain.</summary>
public enum QMTranslateMimeType
{
    Text,
    HTML,
    HTMLATag,
}

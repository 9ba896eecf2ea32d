namespace QMSDK;

/// <summary>One text for each that was sent.</summary>
public sealed class TranslateRet : CallbackResult
{
    public List<string>? translateResult;
}

/// <summary>For each text whether it is in another language than the player's.</summary>
public sealed class CheckNeedTranslateRet : CallbackResult
{
    public List<bool>? checkNeedTranslateTextResult;
}

/// <summary>What stands in a text beside words.</summary>
public enum QMTranslateMimeType
{
    Text,
    HTML,
    HTMLATag,
}

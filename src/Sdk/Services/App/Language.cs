namespace QSDK;

/// <summary>The language codes that the publisher's services support.</summary>
public static class Language
{
    public static readonly string Arabic = "ar";
    public static readonly string German = "de";
    public static readonly string English = "en";
    public static readonly string Spanish = "es";
    public static readonly string French = "fr";
    public static readonly string Indonesian = "id";
    public static readonly string Italian = "it";
    public static readonly string Japanese = "ja";
    public static readonly string Korean = "ko";
    public static readonly string Portuguese = "pt";
    public static readonly string Russian = "ru";
    public static readonly string Thai = "th";
    public static readonly string Turkish = "tr";
    public static readonly string Vietnamese = "vi";
    public static readonly string ChineseSimplified = "zh-Hans";
    public static readonly string ChineseTraditional = "zh-Hant";
    public static readonly string Nederlands = "nl";
    public static readonly string Polski = "pl";
}

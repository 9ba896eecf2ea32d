using ScriptHost;

namespace Ambrix.XMultilanguage;

// What scripts ask about the tags of a text.
public sealed partial class MultiLanguageText
{
    /// <summary>The tags that have an end, by how they begin.</summary>
    internal static readonly (string Beginning, string End)[] TagPairs =
    [
        ("<color=", "</color>"),
        ("<b>", "</b>"),
        ("<i>", "</i>"),
        ("<size=", "</size>"),
    ];

    /// <summary>Notes for the last character of each tag of a kind which one stands before the tag, -1 for none.</summary>
    public static void SetDic(string temptxt, string hstr, string estr, Dictionary<int, int> dic)
    {
        if (HotFix.Replaces(27, temptxt, hstr, estr, dic))
            return;
        for (int at = 0; (at = temptxt.IndexOf(hstr, at, StringComparison.Ordinal)) >= 0; )
        {
            int end = temptxt.IndexOf('>', at);
            if (end < 1)
                break;
            dic[end] = at - 1;
            at = end + 1;
        }
        for (int at = 0; (at = temptxt.IndexOf(estr, at, StringComparison.Ordinal)) >= 0; )
        {
            int end = at + estr.Length - 1;
            dic[end] = at - 1;
            at = Math.Max(end, at + 1);
        }
    }

    /// <summary>
    /// Takes the tag that begins at a character out of a text, and the next end of its kind. False when there is none, or no end.
    /// </summary>
    public static bool RemoveText(int i, string hstr, string estr, ref string str)
    {
        if (string.CompareOrdinal(str, i, hstr, 0, hstr.Length) != 0)
            return false;
        int bracket = str.IndexOf('>', i);
        int end = bracket < 0 ? -1 : str.IndexOf(estr, bracket, StringComparison.Ordinal);
        if (end < 0)
            return false;
        str = str.Remove(end, estr.Length).Remove(i, bracket - i + 1);
        return true;
    }

    /// <summary>The text without tags and white space: its characters are those that are drawn.</summary>
    public string GetPureStr(string str) =>
        HotFix.Replaces(31, out string result, this, str) ? result : WithoutBlanks(WithoutTags(str));

    internal static string WithoutTags(string str)
    {
        for (int i = str.IndexOf('<'); i >= 0 && i < str.Length; )
        {
            bool isTag = false;
            foreach (var (beginning, end) in TagPairs)
                if (isTag = RemoveText(i, beginning, end, ref str))
                    break;
            if (!isTag)
                i++;
            i = str.IndexOf('<', Math.Min(i, str.Length));
        }
        return str;
    }

    internal static string WithoutBlanks(string str) => string.Concat(str.Where(letter => !char.IsWhiteSpace(letter)));
}

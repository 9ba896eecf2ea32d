using ScriptHost;

namespace Ambrix.XMultilanguage;

// Methods for scripts that process the tags of a text.
public sealed partial class MultiLanguageText
{
    /// <summary>The tags that have a closing tag: the start of the opening tag, and the closing tag.</summary>
    internal static readonly (string Beginning, string End)[] TagPairs =
    [
        ("<color=", "</color>"),
        ("<b>", "</b>"),
        ("<i>", "</i>"),
        ("<size=", "</size>"),
    ];

    /// <summary>
    /// Finds all tags of a type and adds them to a dictionary. The key is the index of the tag's last character, the value is
    /// the index of the character before the tag, or -1 at the start of the text.
    /// </summary>
    /// <param name="hstr">The start of the opening tag, such as "&lt;color=".</param>
    /// <param name="estr">The closing tag.</param>
    public static void SetDic(string temptxt, string hstr, string estr, Dictionary<int, int> dic)
    {
        if (HotFix.Replaces(27, temptxt, hstr, estr, dic))
            return;
        for (int index = 0; (index = temptxt.IndexOf(hstr, index, StringComparison.Ordinal)) >= 0; )
        {
            int end = temptxt.IndexOf('>', index);
            if (end < 1)
                break;
            dic[end] = index - 1;
            index = end + 1;
        }
        for (int index = 0; (index = temptxt.IndexOf(estr, index, StringComparison.Ordinal)) >= 0; )
        {
            int end = index + estr.Length - 1;
            dic[end] = index - 1;
            index = Math.Max(end, index + 1);
        }
    }

    /// <summary>
    /// Removes the tag that starts at an index, and the next closing tag of the same type. Returns false if there is no such
    /// tag or it is not closed.
    /// </summary>
    /// <param name="hstr">The start of the opening tag, such as "&lt;color=".</param>
    /// <param name="estr">The closing tag.</param>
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

    /// <summary>Returns a text without formatting tags and white space. Icon placeholders and link tags are kept.</summary>
    public string GetPureStr(string str) =>
        HotFix.Replaces(31, out string result, this, str) ? result : RemoveWhiteSpace(RemoveTags(str));

    internal static string RemoveTags(string str)
    {
        for (int i = str.IndexOf('<'); i >= 0 && i < str.Length; )
        {
            bool isTag = false;
            foreach (var (openingTag, closingTag) in TagPairs)
                if (isTag = RemoveText(i, openingTag, closingTag, ref str))
                    break;
            if (!isTag)
                i++;
            i = str.IndexOf('<', Math.Min(i, str.Length));
        }
        return str;
    }

    internal static string RemoveWhiteSpace(string str) => string.Concat(str.Where(character => !char.IsWhiteSpace(character)));
}

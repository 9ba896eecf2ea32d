using System.Text;
using System.Text.RegularExpressions;

namespace VoskPallad;

/// <summary>A text with tags, of which a part can be shown: what a tag has opened is closed again at the end of that.</summary>
sealed partial class TypedText
{
    readonly List<Match> pieces;

    public TypedText(string text)
    {
        pieces = Pieces.Matches(text).ToList();
        Length = pieces.Count(piece => !IsTag(piece));
    }

    /// <summary>How many letters and icons there are to be seen.</summary>
    public int Length { get; }

    /// <summary>The text up to a letter.</summary>
    public string First(int length)
    {
        var shown = new StringBuilder();
        var open = new Stack<string>();
        foreach (Match piece in pieces)
        {
            if (length == 0)
                break;
            shown.Append(piece.ValueSpan);
            if (!IsTag(piece))
                length--;
            else if (piece.Groups["open"] is { Success: true, Value: var name })
                open.Push(name);
            else
                open.TryPop(out _);
        }
        foreach (string name in open)
            shown.Append("</").Append(name).Append('>');
        return shown.ToString();
    }

    static bool IsTag(Match piece) => piece.Groups["tag"].Success;

    /// <summary>A tag that is closed later on, one that closes, an icon, or a letter.</summary>
    [GeneratedRegex(
        @"(?<tag><(?<open>color|size|b|i)(=[^<>]*)?>(?=.*</\k<open>>)|</(color|size|b|i)>)|<quad [^<>]*>|\[%[0-9]+\]|[\uD800-\uDBFF][\uDC00-\uDFFF]|.",
        RegexOptions.Singleline
    )]
    private static partial Regex Pieces { get; }
}

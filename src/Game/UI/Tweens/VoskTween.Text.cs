using Ambrix.XMultilanguage;
using Engine;
using Engine.UI;
using ScriptHost;

namespace VoskEngine;

// Texts that are typed. What stands in tags looks as it should from its first letter on, as each tag comes with the one that closes it.
public static partial class VoskTween
{
    static readonly (string Beginning, string End)[] typedTags =
    [
        .. MultiLanguageText.TagPairs,
        ("<link=", HyperLinkText.LinkEnd),
    ];

    public static TextEntity? DoText(Label? targetTxt, string endStr, float delayed)
    {
        if (HotFix.Replaces(608, out TextEntity? result, targetTxt, endStr, delayed))
            return result;
        if (!targetTxt.Exists())
            return null;
        TextEntity entity = Start<TextEntity>(new(targetTxt, endStr), targetTxt, delayed);
        targetTxt.text = "";
        return entity;
    }

    public static bool UpdateText(TextEntity entity)
    {
        if (HotFix.Replaces(609, out bool result, entity))
            return result;
        if (!entity.HasTarget)
            return true;
        if (entity.IsEndTime())
        {
            entity.TargetText!.text = entity.EndTxt;
            if (entity.CompleteCallBack is not null)
                _TweenCallBackQueue.Enqueue(entity.CompleteCallBack);
            return true;
        }
        int before = entity.TxtBuilder.Length;
        entity.WriteTo((int)(entity.GetProgress() * entity.Count));
        if (entity.TxtBuilder.Length != before)
            entity.TargetText!.text = entity.TxtBuilder.ToString();
        return false;
    }

    /// <summary>The pieces of a text in the order in which they are written.</summary>
    /// <param name="count">Becomes the number of letters.</param>
    [NoVAzaviz]
    public static Queue<TextDataEntity> GetTextDataLst(bool supportRichText, string str, ref int count)
    {
        var pieces = new Queue<TextDataEntity>();
        // Where what is written meets the end of a tag, and where it goes on behind that.
        var jumps = new Dictionary<int, int>();
        int index = 0;
        count = 0;
        for (int i = 0; i < str.Length; )
        {
            while (jumps.TryGetValue(index, out int behind))
                index = behind;
            var piece = new TextDataEntity();
            pieces.Enqueue(piece);
            if (supportRichText && str[i] == '<' && TakeTag(piece, i, ref str, ref index))
                continue;
            int length =
                supportRichText && MultiLanguageText.IconAt(str, i) is { } icon ? icon.Length
                : char.IsSurrogatePair(str, i) ? 2
                : 1;
            (piece.Str, piece.Index, piece.IsTxt) = (str.Substring(i, length), index, true);
            index += length;
            i += length;
            count++;
        }
        return pieces;

        bool TakeTag(TextDataEntity piece, int i, ref string str, ref int index)
        {
            foreach (var (opening, closing) in typedTags)
                if (AddTextJumpDic(jumps, piece, i, opening, closing, ref str, ref index))
                    return true;
            return false;
        }
    }

    /// <summary>Makes a piece of the tag that begins at a place of the text, if it is of this kind and is closed later on.</summary>
    /// <param name="str">The text, from which the tag is taken.</param>
    /// <param name="index">Where the next piece is written.</param>
    [NoVAzaviz]
    public static bool AddTextJumpDic(
        Dictionary<int, int> jumpdic,
        TextDataEntity entity,
        int i,
        string hstr,
        string estr,
        ref string str,
        ref int index
    )
    {
        if (string.CompareOrdinal(str, i, hstr, 0, hstr.Length) != 0 || str.IndexOf('>', i) is not (>= 0 and var last))
            return false;
        int length = last - i + 1;
        int end = FindEnd(str, i + length, hstr, estr);
        if (end < 0)
            return false;
        int place = index + end - i;
        // Tags that end at the same letter come one after the other.
        while (jumpdic.TryGetValue(place, out int behind))
            place = behind;
        jumpdic[place] = place + estr.Length;
        (entity.Str, entity.Index) = (str.Substring(i, length) + estr, index);
        str = str.Remove(end, estr.Length).Remove(i, length);
        index += length;
        return true;
    }

    /// <summary>Where a tag is closed that was opened before; between them there may be others of its kind.</summary>
    static int FindEnd(string str, int from, string opening, string closing)
    {
        for (int open = 1; ; from++)
        {
            int end = str.IndexOf(closing, from, StringComparison.Ordinal);
            if (end < 0)
                return -1;
            int inner = str.IndexOf(opening, from, end - from, StringComparison.Ordinal);
            open += inner >= 0 ? 1 : -1;
            if (open == 0)
                return end;
            from = inner >= 0 ? inner : end;
        }
    }
}

using Ambrix.XMultilanguage;
using Engine;
using Engine.UI;
using ScriptHost;

namespace VoskEngine;

// Tweens that type a text. Each opening tag is inserted together with its closing tag, so that the text in it is formatted from
// the first character on.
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

    /// <summary>Splits a text into parts in the order in which they are typed.</summary>
    /// <param name="count">Receives the number of characters.</param>
    [NoVAzaviz]
    public static Queue<TextDataEntity> GetTextDataLst(bool supportRichText, string str, ref int count)
    {
        var pieces = new Queue<TextDataEntity>();
        TypedTag[] tags = supportRichText ? FindTags(str) : [];
        // The tags that are open. New text is inserted before all their closing tags; the innermost closing tag comes first.
        var open = new Stack<TypedTag>();
        int index = 0,
            read = 0;
        count = 0;
        foreach (TypedTag tag in tags)
        {
            count += WriteLetters(tag.Start);
            read = tag.Start + tag.Length;
            if (tag.IsEnd)
            {
                tag.Partner!.IsOver = true;
                while (open.TryPeek(out TypedTag? last) && last.IsOver)
                    index += open.Pop().Partner!.Length;
                continue;
            }
            TypedTag end = tag.Partner!;
            pieces.Enqueue(
                new() { Str = str.Substring(tag.Start, tag.Length) + str.Substring(end.Start, end.Length), Index = index }
            );
            index += tag.Length;
            open.Push(tag);
        }
        count += WriteLetters(str.Length);
        return pieces;

        int WriteLetters(int end)
        {
            int letters = 0;
            for (; read < end; letters++)
            {
                string letter =
                    supportRichText && MultiLanguageText.IconAt(str, read) is { } icon
                        ? icon
                        : str.Substring(read, char.IsSurrogatePair(str, read) ? 2 : 1);
                pieces.Enqueue(
                    new()
                    {
                        Str = letter,
                        Index = index,
                        IsTxt = true,
                    }
                );
                index += letter.Length;
                read += letter.Length;
            }
            return letters;
        }
    }

    /// <summary>Returns the tags of a text that have both an opening and a closing tag. All others are treated as text.</summary>
    static TypedTag[] FindTags(string str)
    {
        var tags = new List<TypedTag>();
        Stack<TypedTag>[] open = [.. typedTags.Select(static _ => new Stack<TypedTag>())];
        for (int at = str.IndexOf('<'); at >= 0; at = str.IndexOf('<', at + 1))
        {
            ReadOnlySpan<char> rest = str.AsSpan(at);
            int length = rest[1..].IndexOfAny('<', '>') + 2;
            int kind = Array.FindIndex(typedTags, tag => string.CompareOrdinal(str, at, tag.End, 0, tag.End.Length) == 0);
            bool isEnd = kind >= 0;
            if (!isEnd)
                kind = Array.FindIndex(
                    typedTags,
                    tag => string.CompareOrdinal(str, at, tag.Beginning, 0, tag.Beginning.Length) == 0
                );
            if (kind < 0 || length < 2 || rest[length - 1] != '>')
                continue;
            var found = new TypedTag(at, length, isEnd);
            tags.Add(found);
            if (!isEnd)
                open[kind].Push(found);
            else if (open[kind].TryPop(out TypedTag? beginning))
                (found.Partner, beginning.Partner) = (beginning, found);
        }
        return [.. tags.Where(static tag => tag.Partner is not null)];
    }

    sealed class TypedTag(int start, int length, bool isEnd)
    {
        public int Start => start;
        public int Length => length;
        public bool IsEnd => isEnd;

        /// <summary>Gets or sets the closing tag of an opening tag, or the opening tag of a closing tag.</summary>
        public TypedTag? Partner { get; set; }

        /// <summary>Gets or sets whether the closing tag of this opening tag has been reached.</summary>
        public bool IsOver { get; set; }
    }
}

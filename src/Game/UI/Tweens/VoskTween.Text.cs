using Ambrix.XMultilanguage;
using Engine;
using Engine.UI;
using ScriptHost;

namespace VoskEngine;

// Tweens that type a text. Each opening tag is inserted together with its closing tag, so that the text in it is formatted from
// the first character on.
public static partial class VoskTween
{
    static readonly (string Beginning, string End)[] textTags =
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
                pendingCallbacks.Enqueue(entity.CompleteCallBack);
            return true;
        }
        int previousLength = entity.TxtBuilder.Length;
        entity.TypeUpTo((int)(entity.GetProgress() * entity.Count));
        if (entity.TxtBuilder.Length != previousLength)
            entity.TargetText!.text = entity.TxtBuilder.ToString();
        return false;
    }

    /// <summary>Splits a text into parts in the order in which they are typed.</summary>
    /// <param name="count">Receives the number of characters.</param>
    [NoVAzaviz]
    public static Queue<TextDataEntity> GetTextDataLst(bool supportRichText, string str, ref int count)
    {
        var parts = new Queue<TextDataEntity>();
        TextTag[] tags = supportRichText ? FindTags(str) : [];
        // The tags that are open. New text is inserted before all their closing tags; the innermost closing tag comes first.
        var openTags = new Stack<TextTag>();
        int index = 0,
            readIndex = 0;
        count = 0;
        foreach (TextTag tag in tags)
        {
            count += AddCharacters(tag.Start);
            readIndex = tag.Start + tag.Length;
            if (tag.IsEnd)
            {
                tag.Partner!.IsClosed = true;
                while (openTags.TryPeek(out TextTag? last) && last.IsClosed)
                    index += openTags.Pop().Partner!.Length;
                continue;
            }
            TextTag end = tag.Partner!;
            parts.Enqueue(
                new() { Str = str.Substring(tag.Start, tag.Length) + str.Substring(end.Start, end.Length), Index = index }
            );
            index += tag.Length;
            openTags.Push(tag);
        }
        count += AddCharacters(str.Length);
        return parts;

        int AddCharacters(int end)
        {
            int characterCount = 0;
            for (; readIndex < end; characterCount++)
            {
                string character =
                    supportRichText && MultiLanguageText.GetIconTag(str, readIndex) is { } icon
                        ? icon
                        : str.Substring(readIndex, char.IsSurrogatePair(str, readIndex) ? 2 : 1);
                parts.Enqueue(
                    new()
                    {
                        Str = character,
                        Index = index,
                        IsTxt = true,
                    }
                );
                index += character.Length;
                readIndex += character.Length;
            }
            return characterCount;
        }
    }

    /// <summary>Returns the tags of a text that have both an opening and a closing tag. All others are treated as text.</summary>
    static TextTag[] FindTags(string str)
    {
        var tags = new List<TextTag>();
        Stack<TextTag>[] openTags = [.. textTags.Select(static _ => new Stack<TextTag>())];
        for (int index = str.IndexOf('<'); index >= 0; index = str.IndexOf('<', index + 1))
        {
            ReadOnlySpan<char> remaining = str.AsSpan(index);
            int length = remaining[1..].IndexOfAny('<', '>') + 2;
            int tagType = Array.FindIndex(textTags, tag => string.CompareOrdinal(str, index, tag.End, 0, tag.End.Length) == 0);
            bool isEnd = tagType >= 0;
            if (!isEnd)
                tagType = Array.FindIndex(
                    textTags,
                    tag => string.CompareOrdinal(str, index, tag.Beginning, 0, tag.Beginning.Length) == 0
                );
            if (tagType < 0 || length < 2 || remaining[length - 1] != '>')
                continue;
            var newTag = new TextTag(index, length, isEnd);
            tags.Add(newTag);
            if (!isEnd)
                openTags[tagType].Push(newTag);
            else if (openTags[tagType].TryPop(out TextTag? openingTag))
                (newTag.Partner, openingTag.Partner) = (openingTag, newTag);
        }
        return [.. tags.Where(static tag => tag.Partner is not null)];
    }

    sealed class TextTag(int start, int length, bool isEnd)
    {
        public int Start => start;
        public int Length => length;
        public bool IsEnd => isEnd;

        /// <summary>Gets or sets the closing tag of an opening tag, or the opening tag of a closing tag.</summary>
        public TextTag? Partner { get; set; }

        /// <summary>Gets or sets whether the closing tag of this opening tag has been reached.</summary>
        public bool IsClosed { get; set; }
    }
}

using System.Text;
using Engine;
using Engine.UI;

namespace VoskEngine;

/// <summary>A tween that types a text letter by letter.</summary>
[ScriptApi]
public sealed class TextEntity : TweenEntity
{
    /// <summary>The text that has been typed so far.</summary>
    public StringBuilder TxtBuilder = new();
    public string EndTxt;

    /// <summary>The remaining parts of the text.</summary>
    public Queue<TextDataEntity> EntityLst;
    public Label? TargetText;

    /// <summary>The number of characters in the complete text, without tags.</summary>
    public int Count;

    /// <summary>The number of characters that have been typed.</summary>
    public int CurrIndex;
    public int EntityIndex;

    internal TextEntity(Label target, string end)
    {
        (TweenEnum, TargetText, EndTxt) = (TweenEnum.Text, target, end);
        EntityLst = VoskTween.GetTextDataLst(target.supportRichText, end, ref Count);
    }

    internal override bool HasTarget => TargetText.Exists();

    /// <summary>Continues to type until a number of characters is visible.</summary>
    internal void TypeUpTo(int characterCount)
    {
        if (CurrIndex >= characterCount)
            return;
        var newText = new StringBuilder();
        var closingTags = new Stack<string>();
        while (CurrIndex < characterCount && EntityLst.TryDequeue(out TextDataEntity? part))
        {
            int index = part.Index;
            // Insert nested tags together. Separate insertions of thousands of nested tags would be slow.
            while (
                !part.IsTxt
                && EntityLst.TryPeek(out TextDataEntity? inner)
                && inner.Index - part.Index is > 0 and var length
                && length < part.Str.Length
            )
            {
                newText.Append(part.Str, 0, length);
                closingTags.Push(part.Str[length..]);
                part = EntityLst.Dequeue();
            }
            newText.Append(part.Str).AppendJoin("", closingTags);
            TxtBuilder.Insert(index, newText.ToString());
            newText.Clear();
            closingTags.Clear();
            if (part.IsTxt)
                CurrIndex++;
        }
    }
}

/// <summary>A part of a text that is typed: a character, or an opening tag together with its closing tag.</summary>
[ScriptApi]
public sealed class TextDataEntity
{
    public string Str = "";

    /// <summary>The index at which the part is inserted into the text that was typed before it.</summary>
    public int Index;
    public bool IsTxt;
}

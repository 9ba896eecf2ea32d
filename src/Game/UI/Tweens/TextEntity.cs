using System.Text;
using Engine;
using Engine.UI;

namespace VoskEngine;

/// <summary>Types a text, letter by letter.</summary>
[ScriptApi]
public sealed class TextEntity : TweenEntity
{
    /// <summary>What is written so far.</summary>
    public StringBuilder TxtBuilder = new();
    public string EndTxt;

    /// <summary>What is still to be written.</summary>
    public Queue<TextDataEntity> EntityLst;
    public Label? TargetText;

    /// <summary>The letters of the whole text, without its tags.</summary>
    public int Count;

    /// <summary>The letters that are written.</summary>
    public int CurrIndex;
    public int EntityIndex;

    internal TextEntity(Label target, string end)
    {
        (TweenEnum, TargetText, EndTxt) = (TweenEnum.Text, target, end);
        EntityLst = VoskTween.GetTextDataLst(target.supportRichText, end, ref Count);
    }

    internal override bool HasTarget => TargetText.Exists();

    /// <summary>Writes on until so many letters can be seen.</summary>
    internal void WriteTo(int letters)
    {
        if (CurrIndex >= letters)
            return;
        var written = new StringBuilder();
        var ends = new Stack<string>();
        while (CurrIndex < letters && EntityLst.TryDequeue(out TextDataEntity? piece))
        {
            int place = piece.Index;
            // What belongs into a tag is put in together with it: thousands of tags within each other would take long one by one.
            while (
                !piece.IsTxt
                && EntityLst.TryPeek(out TextDataEntity? inner)
                && inner.Index - piece.Index is > 0 and var length
                && length < piece.Str.Length
            )
            {
                written.Append(piece.Str, 0, length);
                ends.Push(piece.Str[length..]);
                piece = EntityLst.Dequeue();
            }
            written.Append(piece.Str).AppendJoin("", ends);
            TxtBuilder.Insert(place, written.ToString());
            written.Clear();
            ends.Clear();
            if (piece.IsTxt)
                CurrIndex++;
        }
    }
}

/// <summary>A piece of a text that is typed: a letter, or a tag together with the one that closes it.</summary>
[ScriptApi]
public sealed class TextDataEntity
{
    public string Str = "";

    /// <summary>Where it belongs in what is written before it.</summary>
    public int Index;
    public bool IsTxt;
}

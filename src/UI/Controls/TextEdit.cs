using System.Globalization;

namespace Engine.UI;

/// <summary>
/// A text with a caret, as it is edited: what is selected lies between the caret and the anchor. What a person sees as one character is
/// passed and deleted as one.
/// </summary>
sealed class TextEdit
{
    const int MostSteps = 100;

    /// <summary>How far before a place the search for the character before it begins: no character is longer.</summary>
    const int LongestCharacter = 64;

    readonly List<State> undone = [];
    readonly List<State> done = [];
    bool isTyping;

    public string Text { get; private set; } = "";

    public int Caret { get; private set; }

    public int Anchor { get; private set; }

    public int Start => Math.Min(Caret, Anchor);

    public int End => Math.Max(Caret, Anchor);

    public string Selected => Text[Start..End];

    /// <summary>Another text from outside, which cannot be undone.</summary>
    public void Reset(string text)
    {
        Text = text;
        done.Clear();
        undone.Clear();
        isTyping = false;
        MoveTo(Math.Min(Caret, text.Length));
    }

    public void MoveTo(int caret, bool selects = false)
    {
        Caret = Math.Clamp(caret, 0, Text.Length);
        if (Caret < Text.Length && Caret > 0 && char.IsLowSurrogate(Text[Caret]) && char.IsHighSurrogate(Text[Caret - 1]))
            Caret--;
        if (!selects)
            Anchor = Caret;
        isTyping = false;
    }

    public void Select(int from, int to)
    {
        MoveTo(from);
        MoveTo(to, selects: true);
    }

    /// <summary>Puts a text in the place of what is selected. What is typed in one go is undone in one.</summary>
    public void Insert(string added)
    {
        if (added == "" && Start == End)
            return;
        bool goesOn = isTyping && Start == End;
        if (!goesOn)
            Remember();
        int at = Start;
        Text = string.Concat(Text.AsSpan(0, at), added, Text.AsSpan(End));
        MoveTo(at + added.Length);
        isTyping = added != "" && !string.IsNullOrWhiteSpace(added);
    }

    /// <summary>Deletes what is selected, or else what lies on the way of one step.</summary>
    public void Delete(int step, bool byWord)
    {
        if (Start == End)
            MoveTo(Next(Caret, step, byWord), selects: true);
        Insert("");
    }

    public void Undo() => Go(done, undone);

    public void Redo() => Go(undone, done);

    /// <summary>The place one character or word further.</summary>
    public int Next(int from, int step, bool byWord)
    {
        int to = Step(from, step);
        if (!byWord)
            return to;
        // Over the white space, then to the end of what is of one kind.
        while (to != from && KindAt(from, step) == 0)
            (from, to) = (to, Step(to, step));
        int kind = KindAt(from, step);
        while (to != from && KindAt(from, step) == kind)
            (from, to) = (to, Step(to, step));
        return from;
    }

    /// <summary>Selects what is of one kind around a place.</summary>
    public void SelectWord(int at)
    {
        int kind = KindAt(at, at < Text.Length ? 1 : -1);
        int from = at,
            to = at;
        while (from > 0 && KindAt(from, -1) == kind)
            from = Step(from, -1);
        while (to < Text.Length && KindAt(to, 1) == kind)
            to = Step(to, 1);
        Select(from, to);
    }

    int Step(int from, int step)
    {
        if (step > 0)
            return from < Text.Length ? from + StringInfo.GetNextTextElementLength(Text, from) : from;
        int before = Math.Max(0, from - LongestCharacter);
        for (int at = before; at < from; at += StringInfo.GetNextTextElementLength(Text, at))
            before = at;
        return before;
    }

    /// <summary>White space, a part of a word, or a sign of another kind.</summary>
    int KindAt(int place, int step)
    {
        int at = step > 0 ? place : place - 1;
        if ((uint)at >= (uint)Text.Length)
            return -1;
        char letter = Text[at];
        return char.IsWhiteSpace(letter) ? 0
            : char.IsLetterOrDigit(letter) || char.IsSurrogate(letter) ? 1
            : 2;
    }

    void Remember()
    {
        if (done.Count == MostSteps)
            done.RemoveAt(0);
        done.Add(new(Text, Caret, Anchor));
        undone.Clear();
    }

    void Go(List<State> from, List<State> to)
    {
        if (from.Count == 0)
            return;
        to.Add(new(Text, Caret, Anchor));
        (Text, int caret, int anchor) = from[^1];
        from.RemoveAt(from.Count - 1);
        Select(anchor, caret);
    }

    readonly record struct State(string Text, int Caret, int Anchor);
}

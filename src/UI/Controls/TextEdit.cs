using System.Globalization;

namespace Engine.UI;

/// <summary>
/// A text with a caret, a selection and an undo history. The selection is between the caret and the anchor. Several code units
/// that the player sees as one character are passed and deleted together.
/// </summary>
sealed class TextEdit
{
    const int MostSteps = 100;

    /// <summary>
    /// The maximum length of a character in code units. The search for the previous character starts this far before the caret.
    /// </summary>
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

    /// <summary>Replaces the text and clears the undo history.</summary>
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

    /// <summary>Replaces the selection with a text. A word that is typed without interruption is undone as a whole.</summary>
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

    /// <summary>Deletes the selection. If nothing is selected, deletes the next or previous character or word.</summary>
    public void Delete(int step, bool byWord)
    {
        if (Start == End)
            MoveTo(Next(Caret, step, byWord), selects: true);
        Insert("");
    }

    public void Undo() => Go(done, undone);

    public void Redo() => Go(undone, done);

    /// <summary>Returns the position after the next, or before the previous, character or word.</summary>
    public int Next(int from, int step, bool byWord)
    {
        int to = Step(from, step);
        if (!byWord)
            return to;
        // Skip white space, then all characters of the same type.
        while (to != from && KindAt(from, step) == 0)
            (from, to) = (to, Step(to, step));
        int kind = KindAt(from, step);
        while (to != from && KindAt(from, step) == kind)
            (from, to) = (to, Step(to, step));
        return from;
    }

    /// <summary>Selects the characters of the same type around a position.</summary>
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

    /// <summary>
    /// Returns the type of a character: 0 for white space, 1 for letters and digits, 2 for other characters, and -1 at the ends
    /// of the text.
    /// </summary>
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

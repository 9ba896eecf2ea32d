using System.Globalization;

namespace Engine.UI;

/// <summary>
/// A text with a caret, a selection and an undo history. The selection is between the caret and the anchor. Code units that the
/// player sees as a single character are skipped and deleted together.
/// </summary>
sealed class TextEditor
{
    const int MaxUndoSteps = 100;

    /// <summary>
    /// The maximum length of a character in code units. The search for the previous character starts this far before the caret.
    /// </summary>
    const int MaxCharacterLength = 64;

    readonly List<State> redoStates = [];
    readonly List<State> undoStates = [];
    bool isTyping;

    public string Text { get; private set; } = "";

    public int Caret { get; private set; }

    public int Anchor { get; private set; }

    public int Start => Math.Min(Caret, Anchor);

    public int End => Math.Max(Caret, Anchor);

    public string SelectedText => Text[Start..End];

    /// <summary>Replaces the text and clears the undo history.</summary>
    public void Reset(string text)
    {
        Text = text;
        undoStates.Clear();
        redoStates.Clear();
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

    public void Select(int anchor, int caret)
    {
        MoveTo(anchor);
        MoveTo(caret, selects: true);
    }

    /// <summary>Replaces the selection with a text. A word that is typed without interruption is undone as a whole.</summary>
    public void Insert(string newText)
    {
        if (newText == "" && Start == End)
            return;
        bool continuesWord = isTyping && Start == End;
        if (!continuesWord)
            SaveState();
        int start = Start;
        Text = string.Concat(Text.AsSpan(0, start), newText, Text.AsSpan(End));
        MoveTo(start + newText.Length);
        isTyping = newText != "" && !string.IsNullOrWhiteSpace(newText);
    }

    /// <summary>Deletes the selection. If nothing is selected, deletes the next or previous character or word.</summary>
    public void Delete(int step, bool byWord)
    {
        if (Start == End)
            MoveTo(FindNext(Caret, step, byWord), selects: true);
        Insert("");
    }

    public void Undo() => RestoreState(undoStates, redoStates);

    public void Redo() => RestoreState(redoStates, undoStates);

    /// <summary>Returns the position after the next, or before the previous, character or word.</summary>
    public int FindNext(int index, int step, bool byWord)
    {
        int next = MoveByCharacter(index, step);
        if (!byWord)
            return next;
        // Skip white space, then all characters of the same type.
        while (next != index && GetCategory(index, step) == 0)
            (index, next) = (next, MoveByCharacter(next, step));
        int category = GetCategory(index, step);
        while (next != index && GetCategory(index, step) == category)
            (index, next) = (next, MoveByCharacter(next, step));
        return index;
    }

    /// <summary>Selects the characters of the same type around a position.</summary>
    public void SelectWord(int index)
    {
        int category = GetCategory(index, index < Text.Length ? 1 : -1);
        int start = index,
            end = index;
        while (start > 0 && GetCategory(start, -1) == category)
            start = MoveByCharacter(start, -1);
        while (end < Text.Length && GetCategory(end, 1) == category)
            end = MoveByCharacter(end, 1);
        Select(start, end);
    }

    int MoveByCharacter(int index, int step)
    {
        if (step > 0)
            return index < Text.Length ? index + StringInfo.GetNextTextElementLength(Text, index) : index;
        int previous = Math.Max(0, index - MaxCharacterLength);
        for (int current = previous; current < index; current += StringInfo.GetNextTextElementLength(Text, current))
            previous = current;
        return previous;
    }

    /// <summary>
    /// Returns the type of a character: 0 for white space, 1 for letters and digits, 2 for other characters, and -1 at the ends
    /// of the text.
    /// </summary>
    int GetCategory(int caret, int step)
    {
        int index = step > 0 ? caret : caret - 1;
        if ((uint)index >= (uint)Text.Length)
            return -1;
        char character = Text[index];
        return char.IsWhiteSpace(character) ? 0
            : char.IsLetterOrDigit(character) || char.IsSurrogate(character) ? 1
            : 2;
    }

    void SaveState()
    {
        if (undoStates.Count == MaxUndoSteps)
            undoStates.RemoveAt(0);
        undoStates.Add(new(Text, Caret, Anchor));
        redoStates.Clear();
    }

    void RestoreState(List<State> source, List<State> destination)
    {
        if (source.Count == 0)
            return;
        destination.Add(new(Text, Caret, Anchor));
        (Text, int caret, int anchor) = source[^1];
        source.RemoveAt(source.Count - 1);
        Select(anchor, caret);
    }

    readonly record struct State(string Text, int Caret, int Anchor);
}

using System.Globalization;
using System.Text;
using Engine.Events;

namespace Engine.UI;

// Handles keyboard input.
public sealed partial class InputField
{
    bool wasComposing;

    public void OnUpdateSelected(EventData eventData)
    {
        // The field may have been disabled while the player was writing.
        if (!IsInteractable())
            GiveUp();
        if (!isFocused)
            return;
        eventData.Use();
        // The input method handles all keys until it has committed its text.
        bool isComposing = TextInput.composition != "" || wasComposing;
        wasComposing = TextInput.composition != "";
        while (isFocused && TypedKeys.Take(out Keystroke typed))
            if (typed.text != "")
                Write(typed.text);
            else if (!isComposing)
                Type(typed);
        if (isFocused)
            Refresh(TextInput.composition);
    }

    void Type(Keystroke typed)
    {
        var (key, _, selects, byWord, isRepeated) = typed;
        switch (key)
        {
            case KeyCode.LeftArrow or KeyCode.RightArrow:
                int step = key == KeyCode.LeftArrow ? -1 : 1;
                int end = step < 0 ? edit.Start : edit.End;
                // With a selection, the first arrow key moves the caret to the end of the selection.
                bool leaves = edit.Start != edit.End && !selects;
                Edit(() => edit.MoveTo(leaves ? end : edit.Next(edit.Caret, step, byWord), selects));
                break;
            case KeyCode.UpArrow or KeyCode.DownArrow:
                Edit(() => edit.MoveTo(PlaceInNextLine(key == KeyCode.UpArrow ? 1 : -1), selects));
                break;
            case KeyCode.Home:
                Edit(() => edit.MoveTo(byWord ? 0 : EndOfLine(-1), selects));
                break;
            case KeyCode.End:
                Edit(() => edit.MoveTo(byWord ? stored.Length : EndOfLine(1), selects));
                break;
            case KeyCode.Backspace or KeyCode.Delete when !readOnly:
                Edit(() => edit.Delete(key == KeyCode.Backspace ? -1 : 1, byWord));
                break;
            case KeyCode.Return or KeyCode.KeypadEnter when multiLine && !typed.withControl:
                Write("\n");
                break;
            case KeyCode.Return or KeyCode.KeypadEnter when !isRepeated:
                string written = stored;
                GiveUp();
                // To accept several lines, a listener can select the field again.
                onSubmit.Invoke(written);
                break;
            case KeyCode.Escape:
                GiveUp();
                break;
            case KeyCode.Tab:
                float on = typed.withShift ? -1f : 1f;
                GoTo(FindNext(new(0f, -on)) ?? FindNext(new(on, 0f)));
                break;
            default:
                if (typed.withControl)
                    TypeWithControl(key, typed.withShift);
                break;
        }
    }

    void TypeWithControl(KeyCode key, bool withShift)
    {
        bool isSecret = contentType == InputContent.Password;
        if (key == KeyCode.A)
            SelectAll();
        else if (key is KeyCode.C or KeyCode.X && edit.Selected != "" && !isSecret)
        {
            Clipboard.text = edit.Selected;
            if (key == KeyCode.X && !readOnly)
                Edit(() => edit.Insert(""));
        }
        else if (key == KeyCode.V)
            Write(Clipboard.text);
        else if (key == KeyCode.Z && !readOnly)
            Edit(withShift ? edit.Redo : edit.Undo);
        else if (key == KeyCode.Y && !readOnly)
            Edit(edit.Redo);
    }

    void GiveUp()
    {
        if (isFocused && EventSystem.current.selected == sceneObject)
            EventSystem.current.selected = null;
    }

    /// <summary>Inserts the characters of a text that the field accepts, up to the character limit.</summary>
    void Write(string added)
    {
        if (readOnly)
            return;
        added = added.ReplaceLineEndings(multiLine ? "\n" : " ");
        string before = stored[..edit.Start],
            after = stored[edit.End..];
        int room = characterLimit > 0 ? characterLimit - before.Length - after.Length : int.MaxValue;
        bool hasPoint = before.Contains('.') || after.Contains('.');
        var taken = new StringBuilder();
        foreach (string character in Characters(added))
        {
            string given = character;
            if (onValidateInput is not null)
            {
                char answer = onValidateInput(before + taken + after, before.Length + taken.Length, character[0]);
                // The callback may have closed the screen.
                if (!this.Exists())
                    return;
                given =
                    answer == '\0' ? ""
                    : answer == character[0] ? character
                    : answer.ToString();
            }
            if (given == "" || !Fits(given, before.Length + taken.Length == 0, hasPoint, after))
                continue;
            if (taken.Length + given.Length > room)
                break;
            taken.Append(given);
            hasPoint |= given == ".";
        }
        if (taken.Length > 0)
            Edit(() => edit.Insert(taken.ToString()));
    }

    static IEnumerable<string> Characters(string text)
    {
        TextElementEnumerator all = StringInfo.GetTextElementEnumerator(text);
        while (all.MoveNext())
            if (all.GetTextElement() is var character && (!char.IsControl(character[0]) || character[0] is '\n' or '\t'))
                yield return character;
    }

    /// <summary>
    /// Returns whether the field accepts a character. Numbers consist of a sign at the start, digits, and one decimal point.
    /// </summary>
    bool Fits(string added, bool isFirst, bool hasPoint, string after) =>
        contentType is InputContent.Anything or InputContent.Password
        || char.IsAsciiDigit(added[0]) && !after.StartsWith('-')
        || added == "-" && isFirst && !after.StartsWith('-')
        || added == "." && contentType == InputContent.Decimal && !hasPoint;
}

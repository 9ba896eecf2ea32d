/*
 * Turns keystrokes taken from KeystrokeDispatcher into text, caret moves, submission and
 * navigation while the field is focused. OnUpdateSelected passes typed text to InsertText and
 * other keys to HandleKey, which hands control combinations without a case of their own to
 * HandleControlKey. Typed and pasted text go through the same filter in InsertText, and changes
 * made through the editor run inside ApplyEdit. Handling a key can end the focus, so isFocused is
 * checked again before each further keystroke.
 */
using System.Globalization;
using System.Text;
using Engine.Events;

namespace Engine.UI;

// Handles keyboard input.
public sealed partial class InputField
{
    /// <summary>
    /// Carries the state over to the next call, so that a key arriving just as the composition
    /// ends, such as the Enter that commits it, does not also submit or edit.
    /// </summary>
    bool wasComposingLastFrame;

    public void OnUpdateSelected(EventData eventData)
    {
        // The field may have been disabled while the player was writing.
        if (!IsInteractable())
            Deselect();
        if (!isFocused)
            return;
        eventData.Use();
        // The input method handles all keys until it has committed its text.
        bool isComposing = TextInput.composition != "" || wasComposingLastFrame;
        // Must follow the line above, which still needs the value from the previous call.
        wasComposingLastFrame = TextInput.composition != "";
        // Text is inserted even during a composition, because the committed text arrives this way.
        // Only the other keys are dropped then.
        while (isFocused && KeystrokeDispatcher.TryTakeNext(out Keystroke keystroke))
            if (keystroke.text != "")
                InsertText(keystroke.text);
            else if (!isComposing)
                HandleKey(keystroke);
        // Runs after the keystrokes, so the composition is displayed at the caret position that
        // they leave behind.
        if (isFocused)
            UpdateComposition(TextInput.composition);
    }

    void HandleKey(Keystroke keystroke)
    {
        var (key, _, selects, byWord, isRepeated) = keystroke;
        switch (key)
        {
            case KeyCode.LeftArrow or KeyCode.RightArrow:
                int step = key == KeyCode.LeftArrow ? -1 : 1;
                int selectionEnd = step < 0 ? editor.Start : editor.End;
                // With a selection, the first arrow key moves the caret to the end of the selection.
                bool collapsesSelection = editor.Start != editor.End && !selects;
                ApplyEdit(() =>
                    editor.MoveTo(collapsesSelection ? selectionEnd : editor.FindNext(editor.Caret, step, byWord), selects)
                );
                break;
            case KeyCode.UpArrow or KeyCode.DownArrow:
                // Up is 1 because y grows upwards. Above the first line the caret goes to index 0,
                // below the last line to the end of the text.
                ApplyEdit(() => editor.MoveTo(GetIndexInNextLine(key == KeyCode.UpArrow ? 1 : -1), selects));
                break;
            case KeyCode.Home:
                ApplyEdit(() => editor.MoveTo(byWord ? 0 : GetLineEnd(-1), selects));
                break;
            case KeyCode.End:
                ApplyEdit(() => editor.MoveTo(byWord ? storedText.Length : GetLineEnd(1), selects));
                break;
            case KeyCode.Backspace or KeyCode.Delete when !readOnly:
                ApplyEdit(() => editor.Delete(key == KeyCode.Backspace ? -1 : 1, byWord));
                break;
            case KeyCode.Return or KeyCode.KeypadEnter when multiLine && !keystroke.withControl:
                InsertText("\n");
                break;
            // Also reached with Control in a multiline field, where plain Enter inserts a line
            // break. A held key submits only once.
            case KeyCode.Return or KeyCode.KeypadEnter when !isRepeated:
                string submittedText = storedText;
                // Deselecting has to come before the event; otherwise it would undo a selection
                // made by the listener.
                Deselect();
                // To accept several lines, a listener can select the field again.
                onSubmit.Invoke(submittedText);
                break;
            case KeyCode.Escape:
                Deselect();
                break;
            case KeyCode.Tab:
                float direction = keystroke.withShift ? -1f : 1f;
                // Tab looks below first and then to the right; with Shift, above and then to the
                // left.
                SelectAndReveal(FindNext(new(0f, -direction)) ?? FindNext(new(direction, 0f)));
                break;
            default:
                if (keystroke.withControl)
                    HandleControlKey(key, keystroke.withShift);
                break;
        }
    }

    void HandleControlKey(KeyCode key, bool withShift)
    {
        bool isSecret = contentType == InputContent.Password;
        if (key == KeyCode.A)
            SelectAll();
        else if (key is KeyCode.C or KeyCode.X && editor.SelectedText != "" && !isSecret)
        {
            // A read-only field still copies on Control+X, but keeps its text. A password never
            // gets here.
            Clipboard.text = editor.SelectedText;
            if (key == KeyCode.X && !readOnly)
                ApplyEdit(() => editor.Insert(""));
        }
        else if (key == KeyCode.V)
            InsertText(Clipboard.text);
        else if (key == KeyCode.Z && !readOnly)
            ApplyEdit(withShift ? editor.Redo : editor.Undo);
        else if (key == KeyCode.Y && !readOnly)
            ApplyEdit(editor.Redo);
    }

    void Deselect()
    {
        // Leaves the selection alone if it has already moved to another object.
        if (isFocused && EventSystem.current.selected == sceneObject)
            EventSystem.current.selected = null;
    }

    /// <summary>Inserts the characters of a text that the field accepts, up to the character limit.</summary>
    void InsertText(string newText)
    {
        if (readOnly)
            return;
        newText = newText.ReplaceLineEndings(multiLine ? "\n" : " ");
        // The selected text is in neither part, since the insertion replaces it. Its length and
        // its decimal point therefore do not count against the new text.
        string before = storedText[..editor.Start],
            after = storedText[editor.End..];
        // Counts UTF-16 units: with a limit of 10, 4 units before and 3 after, 3 remain. A limit
        // of 0 or less means no limit.
        int remainingLength = characterLimit > 0 ? characterLimit - before.Length - after.Length : int.MaxValue;
        bool hasPoint = before.Contains('.') || after.Contains('.');
        var acceptedText = new StringBuilder();
        foreach (string character in GetCharacters(newText))
        {
            string replacement = character;
            if (onValidateInput is not null)
            {
                char validatedCharacter = onValidateInput(
                    before + acceptedText + after,
                    before.Length + acceptedText.Length,
                    character[0]
                );
                // The callback may have closed the screen.
                if (!this.Exists())
                    return;
                // The callback sees only the first UTF-16 unit. Returning it unchanged keeps the
                // whole character, including combining marks; another value replaces all of it,
                // and '\0' drops it.
                replacement =
                    validatedCharacter == '\0' ? ""
                    : validatedCharacter == character[0] ? character
                    : validatedCharacter.ToString();
            }
            // Refused characters are skipped, not the rest of the text: pasting "12.3.4a" into an
            // empty decimal field gives "12.34".
            if (replacement == "" || !IsAccepted(replacement, before.Length + acceptedText.Length == 0, hasPoint, after))
                continue;
            // Stops instead of skipping, so that a shorter character further on cannot slip in
            // after a gap.
            if (acceptedText.Length + replacement.Length > remainingLength)
                break;
            acceptedText.Append(replacement);
            hasPoint |= replacement == ".";
        }
        // If nothing was accepted, the selected text stays.
        if (acceptedText.Length > 0)
            ApplyEdit(() => editor.Insert(acceptedText.ToString()));
    }

    static IEnumerable<string> GetCharacters(string text)
    {
        // Goes by text elements, so that surrogate pairs and combined characters are accepted or
        // refused as a unit.
        TextElementEnumerator elements = StringInfo.GetTextElementEnumerator(text);
        while (elements.MoveNext())
            if (elements.GetTextElement() is var character && (!char.IsControl(character[0]) || character[0] is '\n' or '\t'))
                yield return character;
    }

    /// <summary>
    /// Returns whether the field accepts a character. Numbers consist of a sign at the start, digits, and one decimal point.
    /// </summary>
    bool IsAccepted(string character, bool isFirst, bool hasPoint, string after) =>
        contentType is InputContent.Anything or InputContent.Password
        || char.IsAsciiDigit(character[0]) && !after.StartsWith('-')
        || character == "-" && isFirst && !after.StartsWith('-')
        || character == "." && contentType == InputContent.Decimal && !hasPoint;
}

/*
 * Drives a text field of 200 by 40 units with simulated keys, typed text, clicks and raw input
 * events, and checks its text, caret, label position and callbacks. The constructor builds the
 * field and records its callbacks in one list, so tests can compare their order. Most tests first
 * give the field focus with a click and then type. The field's own text and the text of its label
 * are checked separately, because the label may also show a composition or password dots. Label
 * offsets and rendered frames show whether the text has scrolled and the caret has followed.
 */
using Engine;
using Engine.Platform;
using Engine.UI;
using EngineTests;
using EngineTests.Rendering;
using EngineTests.UI;

namespace UITests;

public sealed class InputFieldTests : UITest
{
    readonly InputField field;
    /// <summary>
    /// Holds both kinds of callbacks in the order of their calls: the bare text for a change, and
    /// "end " plus the text when editing ends.
    /// </summary>
    readonly List<string> events = [];

    public InputFieldTests()
    {
        field = Add<Image>(0f, 0f, 200f, 40f).sceneObject.AddComponent<InputField>();
        field.onValueChanged.AddListener(text => events.Add(text));
        field.onEndEdit.AddListener(text => events.Add($"end {text}"));
        InputSimulator.Wait(1);
    }

    [Fact]
    public void CompositionIsShownAtCaret()
    {
        ClickField();
        InputSimulator.Write("去长城");
        // Moves the caret from index 3 to index 2, between 长 and 城, so that a composition appended
        // to the end would be noticed.
        InputSimulator.Type(KeyCode.LeftArrow);
        Assert.False(Input.GetKeyDown(KeyCode.LeftArrow), "the game must not receive typed keys");
        InputSimulator.Do(() => InputEvents.Compose("ni hao"));
        // The label shows the unfinished composition at the caret, while the value of the field
        // stays as it was.
        Assert.Equal("去长ni hao城", field.textComponent!.text);
        Assert.Equal("去长城", field.text);
        // These keys belong to the input method.
        InputSimulator.Type(KeyCode.Backspace, KeyCode.Return);
        Reference.Check(DrawFrame(), "Composition");
        InputSimulator.Write("你好");
        Assert.Equal("去长你好城", field.text);
        // Two entries show that a whole Write is reported once, and that neither the composition
        // nor the keys pressed during it are reported as changes.
        Assert.Equal(["去长城", "去长你好城"], events);
        InputSimulator.Type(KeyCode.Escape);
        Assert.Equal("end 去长你好城", events[^1]);
        Assert.False(Input.GetKeyDown(KeyCode.Escape), "the game must not receive the key that ends the input");
        // The first Escape ended the input and was hidden from the game. The field no longer has
        // the focus, so this second one must get through.
        InputSimulator.Type(KeyCode.Escape);
        Assert.True(Input.GetKeyDown(KeyCode.Escape));
        Assert.False(field.isFocused);
    }

    [Fact]
    public void EditingKeysChangeText()
    {
        ClickField();
        // The emoji takes two chars, and the last letter is an "e" with a combining accent, also
        // two chars. One Backspace must remove each of them as a whole, without leaving half a
        // pair or a bare "e".
        InputSimulator.Write("one two 😀e\u0301");
        InputSimulator.Type(KeyCode.Backspace);
        Assert.Equal("one two 😀", field.text);
        InputSimulator.Type(KeyCode.Backspace, KeyCode.Home);
        // Control and the right arrow stop at the end of "one", index 3, so Delete removes the
        // space there and joins the words.
        InputSimulator.TypeWith(KeyCode.LeftControl, KeyCode.RightArrow);
        InputSimulator.Type(KeyCode.Delete);
        Assert.Equal("onetwo ", field.text);
        InputSimulator.TypeWith(KeyCode.LeftControl, KeyCode.Z);
        Assert.Equal("one two ", field.text);
        // Redo restores "onetwo ", which is then selected and copied. The first paste replaces the
        // selection with the same text, and the second one appends it again.
        InputSimulator.TypeWith(KeyCode.LeftControl, KeyCode.Y, KeyCode.A, KeyCode.C, KeyCode.V, KeyCode.V);
        Assert.Equal("onetwo onetwo ", field.text);
        InputSimulator.TypeWith(KeyCode.LeftShift, KeyCode.Home);
        InputSimulator.Write("x");
        Assert.Equal("x", field.text);
        // Counting each Write, deletion and paste as one edit, seven edits lead to "x": two
        // Writes, three deletions and two pastes. Eight undos must therefore reach the empty
        // start, and one too many must do no harm.
        InputSimulator.TypeWith(
            KeyCode.LeftControl,
            KeyCode.Z,
            KeyCode.Z,
            KeyCode.Z,
            KeyCode.Z,
            KeyCode.Z,
            KeyCode.Z,
            KeyCode.Z,
            KeyCode.Z
        );
        Assert.Equal("", field.text);
    }

    [Fact]
    public void KeyUsesModifiersFromTimeOfPress()
    {
        ClickField();
        InputSimulator.Write("one two");
        InputEvents.Key(KeyCode.LeftControl, true);
        // Control is released before the frame handles the Backspace. The key must still delete
        // the word "two"; with the modifiers from the end of the frame, only the "o" would go and
        // "one tw" would remain.
        InputSimulator.Do(() => InputEvents.Key(KeyCode.Backspace, true), () => InputEvents.Key(KeyCode.LeftControl, false));
        Assert.Equal("one ", field.text);
        // The reverse case: control goes down after the A, so the key must type a letter and not
        // select the entire text.
        InputSimulator.Do(
            () => InputEvents.Key(KeyCode.A, true),
            () => InputEvents.Text("a"),
            () => InputEvents.Key(KeyCode.LeftControl, true)
        );
        InputEvents.Key(KeyCode.LeftControl, false);
        Assert.Equal("one a", field.text);
    }

    [Fact]
    public void SubmitCallbackMayReselectField()
    {
        // The callback clears the field and selects it again while the field is still handling
        // Return. The second line is typed without another click, so it arrives only if this
        // selection lasts.
        field.onSubmit.AddListener(line =>
        {
            events.Add($"sent {line}");
            field.text = "";
            field.Select();
        });
        ClickField();
        foreach (string line in (string[])["one", "two"])
        {
            InputSimulator.Write(line);
            InputSimulator.Type(KeyCode.Return);
        }
        // For each line, the change comes first, then the end of the edit, then the submission.
        // The empty entry shows that a text set by a script is reported too.
        Assert.Equal(["one", "end one", "sent one", "", "two", "end two", "sent two", ""], events);
    }

    [Fact]
    public void DestroyedLabelIsRecreatedDuringInput()
    {
        ClickField();
        InputSimulator.Write("ab");
        // Destroys only the label while the field has the focus. The text and caret belong to the
        // field, so typing continues after "ab", and a new label must show the complete text.
        Engine.Object.Destroy(field.textComponent!.sceneObject);
        InputSimulator.Write("cde");
        InputSimulator.Type(KeyCode.Home);
        InputSimulator.Write("x");
        Assert.Equal(("xabcde", "xabcde"), (field.text, field.textComponent!.text));
    }

    [Fact]
    public void TabKeySelectsNextAndPreviousField()
    {
        // Placed 50 units lower, so that the two fields of 40 units do not overlap.
        InputField nextField = Add<Image>(0f, -50f, 200f, 40f).sceneObject.AddComponent<InputField>();
        ClickField();
        InputSimulator.Type(KeyCode.Tab);
        Assert.True(nextField.isFocused);
        InputSimulator.TypeWith(KeyCode.LeftShift, KeyCode.Tab);
        Assert.True(field.isFocused);
    }

    [Fact]
    public void EventsOfLongFrameReachCorrectField()
    {
        InputField nextField = Add<Image>(0f, -50f, 200f, 40f).sceneObject.AddComponent<InputField>();
        ClickField();
        // Wait, so that the next click is not a double click.
        InputSimulator.Wait(30);
        // All these events arrive in one frame, and each must go to the field that has the focus
        // at its place in the sequence. "Mei" goes to the first field, Tab leads to the second one
        // for "sec", the click leads back for "!", and the next Tab leads to the second one again
        // for "ret". The pointer still rests on the first field after ClickField, so the mouse
        // button needs no position.
        InputSimulator.Do(
            () => InputEvents.Text("Mei"),
            () => InputEvents.Key(KeyCode.Tab, true),
            () => InputEvents.Key(KeyCode.Tab, false),
            () => InputEvents.Text("sec"),
            () => InputEvents.MouseButton(0, true),
            () => InputEvents.MouseButton(0, false),
            () => InputEvents.Text("!"),
            () => InputEvents.Key(KeyCode.Tab, true),
            () => InputEvents.Key(KeyCode.Tab, false),
            () => InputEvents.Text("ret")
        );
        Assert.Equal(("Mei!", "secret"), (field.text, nextField.text));
    }

    [Fact]
    public void CaretCanBeSetOnInactiveField()
    {
        field.text = "stored";
        field.sceneObject.SetActive(false);
        // Nothing activates the copy before the assertion, so it must store and return the caret
        // position without any setup that depends on being active.
        InputField copy = Engine.Object.Instantiate(field);
        copy.caretPosition = 3;
        Assert.Equal(("stored", 3), (copy.text, copy.caretPosition));
    }

    [Fact]
    public void DisabledFieldIgnoresInput()
    {
        ClickField();
        InputSimulator.Write("a");
        // Disabling the field in the middle of an edit must end the edit and report it, hence "end
        // a". The later "b" leaves no trace in the list.
        field.interactable = false;
        InputSimulator.Write("b");
        Assert.Equal(["a", "end a"], events);
        Assert.False(field.isFocused);
    }

    [Fact]
    public void ReactivatedFieldAcceptsInput()
    {
        ClickField();
        InputSimulator.Write("a");
        // The field is deactivated while it has the focus. It must keep its text, and must not
        // hold on to an old input state that would block the next click.
        field.sceneObject.SetActive(false);
        field.sceneObject.SetActive(true);
        // Wait, so that the next click is not a double click.
        InputSimulator.Wait(30);
        ClickField();
        InputSimulator.Write("b");
        Assert.Equal("ab", field.text);
    }

    [Fact]
    public void InputIsLimitedByLengthAndContentType()
    {
        ClickField();
        field.characterLimit = 6;
        // The limit counts chars: "12345" takes 5 of 6, and the emoji needs two more. It must not
        // be split, and the text ends there, so the "7" is dropped too although it would fit
        // alone.
        InputSimulator.Write("12345😀7");
        Assert.Equal("12345", field.text);
        // A limit of 0 means no limit, otherwise nothing could be typed below.
        field.characterLimit = 0;
        field.text = "";
        field.contentType = InputContent.Decimal;
        // The minus is accepted only at the start and the point only once. The "a", the second
        // point and the last minus are dropped, which leaves "-1.25".
        InputSimulator.Write("-1a.2.5-");
        Assert.Equal("-1.25", field.text);
        field.contentType = InputContent.Password;
        field.text = "秘密😀";
        // There is one dot for each visible character, so the emoji counts once: three dots for
        // four chars.
        Assert.Equal("•••", field.textComponent!.text);
        // A known clipboard text shows that copying from a password field leaves the clipboard
        // alone.
        Clipboard.text = "kept";
        InputSimulator.TypeWith(KeyCode.LeftControl, KeyCode.A, KeyCode.C);
        Assert.Equal("kept", Clipboard.text);
        field.contentType = InputContent.Anything;
        Assert.Equal("秘密😀", field.textComponent.text);
        // The result of the callback replaces the typed character, and '\0' drops it.
        field.onValidateInput = (text, index, added) => added == 'b' ? '\0' : char.ToUpperInvariant(added);
        // The text is still selected from the copy attempt, so typing replaces it. "b" is dropped,
        // the other letters become capitals, and the line break becomes a space because the field
        // has a single line.
        InputSimulator.Write("abc\n");
        Assert.Equal("AC ", field.text);
    }

    [Fact]
    public void HugeTextCanBePastedAndEdited()
    {
        ClickField();
        // Each repetition has five chars: the "a", two control characters and the two halves of
        // the emoji. Pasting drops the control characters, so 250,000 × 3 = 750,000 remain.
        Clipboard.text = string.Concat(Enumerable.Repeat("a\u0001\u001b😀", 250_000));
        InputSimulator.TypeWith(KeyCode.LeftControl, KeyCode.V);
        Assert.Equal(750_000, field.text.Length);
        InputSimulator.Type(KeyCode.Backspace);
        Assert.EndsWith("😀a", field.text, StringComparison.Ordinal);
        // The entire text is a single word.
        InputSimulator.TypeWith(KeyCode.LeftControl, KeyCode.LeftArrow);
        Assert.Equal(0, field.caretPosition);
        // The two edits to undo are the Backspace and the paste.
        InputSimulator.TypeWith(KeyCode.LeftControl, KeyCode.Z, KeyCode.Z);
        Assert.Equal("", field.text);
    }

    [Fact]
    public void PointerSelectsTextAndCaretStaysVisible()
    {
        ClickField();
        field.text = "The ferry leaves at noon, and not before";
        InputSimulator.Type(KeyCode.End);
        // The text is wider than the field, so the label moves to the left to show the caret at
        // the end.
        Assert.True(field.textComponent!.rectTransform.anchoredPosition.x < -50f);
        InputSimulator.Type(KeyCode.Home);
        Assert.Equal(0f, field.textComponent.rectTransform.anchoredPosition.x);
        // Right-aligned text overflows on the left side, so its start becomes visible only if the
        // label moves to the right.
        field.textComponent.alignment = Alignment.MiddleRight;
        InputSimulator.Type(KeyCode.Home);
        Assert.True(field.textComponent.rectTransform.anchoredPosition.x > 50f);
        field.textComponent.alignment = Alignment.MiddleLeft;
        // The end of the text stays at the edge while the text gets shorter.
        InputSimulator.Type(KeyCode.End, KeyCode.Backspace, KeyCode.Backspace);
        Assert.Equal(field.textComponent.rectTransform.rect.width - 2f, TextEnd(), 0.01f);
        InputSimulator.Write("re");
        InputSimulator.Type(KeyCode.Home);
        // Wait, so that the next press is not a double click.
        InputSimulator.Wait(30);
        // Starts 10 units inside the left edge of the field, before the middle of the first
        // letter, so the anchor is 0. The caret index depends on the widths of the letters, so a
        // range is checked.
        InputSimulator.Drag(38f, 96f, 140f, 96f);
        InputSimulator.Release();
        Assert.Equal(0, field.selectionAnchor);
        Assert.InRange(field.caretPosition, 7, 12);
        Reference.Check(DrawFrame(), "Selection");
        InputSimulator.Wait(30);
        InputSimulator.Click(100f, 96f);
        // The second click follows without a wait and makes a double click, which selects the word
        // "ferry" without the spaces around it.
        InputSimulator.Click(100f, 96f);
        InputSimulator.Write("boat");
        Assert.Equal("The boat leaves at noon, and not before", field.text);
        InputSimulator.Click(10f, 10f);
        Assert.StartsWith("end The boat", events[^1], StringComparison.Ordinal);

        // Returns the right end of the text, measured from the left edge of the field. This holds
        // only for left-aligned text, which starts at the left edge of the label.
        float TextEnd() => field.textComponent.preferredWidth + field.textComponent.rectTransform.anchoredPosition.x;
    }

    [Fact]
    public void CaretFollowsTextWhenFieldIsResized()
    {
        ClickField();
        InputSimulator.Write("abc");
        // Wait until the highlight color of the field has faded in.
        InputSimulator.Wait(30);
        field.rectTransform.sizeDelta = new(240f, 60f);
        InputSimulator.Wait(1);
        Color[] pixels = PixelsOf(DrawFrame());
        // The caret is already at the end, so this key changes nothing but makes the field place
        // the caret anew. Equal pictures before and after it mean that the caret was already in
        // the right place after the resize.
        InputSimulator.Type(KeyCode.End);
        Assert.Equal(PixelsOf(DrawFrame()), pixels);
    }

    [Fact]
    public void CaretFollowsTextWhenStyleChanges()
    {
        ClickField();
        InputSimulator.Wait(20);
        InputSimulator.Write("abc");
        Label label = field.textComponent!;
        // The changes are made on the label, so the field is not told about them and must notice
        // them itself. They add up: the alignment changes while the font size is 12.
        foreach (Action change in (Action[])[() => label.fontSize = 12f, () => label.alignment = Alignment.MiddleRight])
        {
            change();
            InputSimulator.Wait(1);
            Color[] pixels = PixelsOf(DrawFrame());
            InputSimulator.Type(KeyCode.End);
            Assert.Equal(PixelsOf(DrawFrame()), pixels);
        }
    }

    [Fact]
    public void TextKeepsPositionSetByScript()
    {
        // For example, the script makes space for an icon after the field has created its label.
        RectTransform label = field.textComponent!.rectTransform;
        label.anchoredPosition = new(20f, 0f);
        ClickField();
        InputSimulator.Write("a text that is too long for the field by far");
        Assert.True(label.anchoredPosition.x < -50f);
        // Copied while the text is scrolled. The copy must start from the script's 20 units and
        // not from the scrolled position.
        Label copiedLabel = Engine.Object.Instantiate(field, canvas.transform).textComponent!;
        Assert.Equal(20f, copiedLabel.rectTransform.anchoredPosition.x, 0.01f);
        Engine.Object.Destroy(copiedLabel.transform.parent!.sceneObject);
        InputSimulator.Click(10f, 10f);
        Assert.Equal(20f, label.anchoredPosition.x, 0.01f);
        // A position set after the edit becomes the new base. Neither the old 20 units nor zero
        // may return when the text changes.
        label.anchoredPosition = new(30f, 0f);
        field.text = "short";
        Assert.Equal(30f, label.anchoredPosition.x, 0.01f);
    }

    [Fact]
    public void TextKeepsPositionSetByLayout()
    {
        field.sceneObject.AddComponent<RowLayout>();
        ClickField();
        foreach (char character in "aWb")
        {
            // The letters differ in width, so the layout resizes the label after each one, and the
            // field must not take this for scrolling.
            InputSimulator.Write($"{character}");
            InputSimulator.Wait(2);
            AssertAtLeftEdge(field);
        }
        InputField copy = Engine.Object.Instantiate(field, canvas.transform);
        InputSimulator.Write("W");
        InputSimulator.Click(10f, 10f);
        InputSimulator.Wait(2);
        AssertAtLeftEdge(copy);
        AssertAtLeftEdge(field);

        // The end of a long text is visible during typing.
        Engine.Object.Destroy(copy.sceneObject);
        InputSimulator.Wait(30);
        ClickField();
        for (int i = 0; i < 3; i++)
        {
            InputSimulator.Write(" a text that is too long");
            InputSimulator.Wait(1);
            RectTransform label = field.textComponent!.rectTransform;
            // Adds the left edge of the label, in the coordinates of the field, and the width of
            // the text. The end must stay 2 units inside the right edge, which leaves room for the
            // caret.
            float textEnd = label.localPosition.x + label.rect.xMin + field.textComponent.preferredWidth;
            Assert.Equal(field.rectTransform.rect.xMax - 2f, textEnd, 0.01f);
        }
        InputSimulator.Type(KeyCode.Home);
        AssertAtLeftEdge(field);

        static void AssertAtLeftEdge(InputField field)
        {
            RectTransform label = field.textComponent!.rectTransform;
            Assert.Equal(field.rectTransform.rect.xMin, label.localPosition.x + label.rect.xMin, 0.01f);
        }
    }

    [Fact]
    public void ArrowKeysMoveCaretBetweenLines()
    {
        field.multiLine = true;
        field.rectTransform.sizeDelta = new(200f, 100f);
        ClickField();
        InputSimulator.Write("first");
        InputSimulator.Type(KeyCode.Return);
        InputSimulator.Write("x\nthird");
        // The text is "first", "x" and "third" with line breaks at index 5 and 7. The caret goes
        // up from 13 to the first line, whose end is 5.
        InputSimulator.Type(KeyCode.UpArrow, KeyCode.UpArrow, KeyCode.End);
        Assert.Equal(5, field.caretPosition);
        // The line "x" is shorter than the caret's column, so the caret stops at its end, index 7.
        InputSimulator.Type(KeyCode.DownArrow);
        Assert.Equal(7, field.caretPosition);
        // The second press has no line below it and must leave the caret at the end of the text,
        // index 13.
        InputSimulator.Type(KeyCode.DownArrow, KeyCode.DownArrow);
        Assert.Equal(13, field.caretPosition);
    }

    /// <summary>
    /// Clicks the middle of an element placed at (0, 0) and leaves the pointer there.
    /// </summary>
    void ClickField() => InputSimulator.Click(128f, 96f);
}

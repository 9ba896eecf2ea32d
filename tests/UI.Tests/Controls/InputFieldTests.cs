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
    readonly List<string> told = [];

    public InputFieldTests()
    {
        field = Add<Image>(0f, 0f, 200f, 40f).sceneObject.AddComponent<InputField>();
        field.onValueChanged.AddListener(text => told.Add(text));
        field.onEndEdit.AddListener(text => told.Add($"end {text}"));
        Person.Wait(1);
    }

    [Fact]
    public void ChineseIsComposedInPlace()
    {
        Focus();
        Person.Write("去长城");
        Person.Type(KeyCode.LeftArrow);
        Assert.False(Input.GetKeyDown(KeyCode.LeftArrow), "the game must not receive typed keys");
        Person.Do(() => InputEvents.Compose("ni hao"));
        Assert.Equal("去长ni hao城", field.textComponent!.text);
        Assert.Equal("去长城", field.text);
        // These keys belong to the input method.
        Person.Type(KeyCode.Backspace, KeyCode.Return);
        Reference.Check(DrawFrame(), "Composition");
        Person.Write("你好");
        Assert.Equal("去长你好城", field.text);
        Assert.Equal(["去长城", "去长你好城"], told);
        Person.Type(KeyCode.Escape);
        Assert.Equal("end 去长你好城", told[^1]);
        Assert.False(Input.GetKeyDown(KeyCode.Escape), "the game must not receive the key that ends the input");
        Person.Type(KeyCode.Escape);
        Assert.True(Input.GetKeyDown(KeyCode.Escape));
        Assert.False(field.isFocused);
    }

    [Fact]
    public void KeysEditTheText()
    {
        Focus();
        Person.Write("one two 😀e\u0301");
        Person.Type(KeyCode.Backspace);
        Assert.Equal("one two 😀", field.text);
        Person.Type(KeyCode.Backspace, KeyCode.Home);
        Person.TypeWith(KeyCode.LeftControl, KeyCode.RightArrow);
        Person.Type(KeyCode.Delete);
        Assert.Equal("onetwo ", field.text);
        Person.TypeWith(KeyCode.LeftControl, KeyCode.Z);
        Assert.Equal("one two ", field.text);
        Person.TypeWith(KeyCode.LeftControl, KeyCode.Y, KeyCode.A, KeyCode.C, KeyCode.V, KeyCode.V);
        Assert.Equal("onetwo onetwo ", field.text);
        Person.TypeWith(KeyCode.LeftShift, KeyCode.Home);
        Person.Write("x");
        Assert.Equal("x", field.text);
        Person.TypeWith(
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
    public void AKeyCountsWithWhatWasHeldWhenItWasTyped()
    {
        Focus();
        Person.Write("one two");
        InputEvents.Key(KeyCode.LeftControl, true);
        Person.Do(() => InputEvents.Key(KeyCode.Backspace, true), () => InputEvents.Key(KeyCode.LeftControl, false));
        Assert.Equal("one ", field.text);
        Person.Do(
            () => InputEvents.Key(KeyCode.A, true),
            () => InputEvents.Text("a"),
            () => InputEvents.Key(KeyCode.LeftControl, true)
        );
        InputEvents.Key(KeyCode.LeftControl, false);
        Assert.Equal("one a", field.text);
    }

    [Fact]
    public void AScriptKeepsTheFieldForTheNextLine()
    {
        field.onSubmit.AddListener(line =>
        {
            told.Add($"sent {line}");
            field.text = "";
            field.Select();
        });
        Focus();
        foreach (string line in (string[])["one", "two"])
        {
            Person.Write(line);
            Person.Type(KeyCode.Return);
        }
        Assert.Equal(["one", "end one", "sent one", "", "two", "end two", "sent two", ""], told);
    }

    [Fact]
    public void WritingGoesOnWhenTheLabelIsGone()
    {
        Focus();
        Person.Write("ab");
        Engine.Object.Destroy(field.textComponent!.sceneObject);
        Person.Write("cde");
        Person.Type(KeyCode.Home);
        Person.Write("x");
        Assert.Equal(("xabcde", "xabcde"), (field.text, field.textComponent!.text));
    }

    [Fact]
    public void TheTabKeyLeadsFromFieldToFieldAndBack()
    {
        InputField next = Add<Image>(0f, -50f, 200f, 40f).sceneObject.AddComponent<InputField>();
        Focus();
        Person.Type(KeyCode.Tab);
        Assert.True(next.isFocused);
        Person.TypeWith(KeyCode.LeftShift, KeyCode.Tab);
        Assert.True(field.isFocused);
    }

    [Fact]
    public void WhatIsTypedInALongFrameGoesWhereItBelongs()
    {
        InputField next = Add<Image>(0f, -50f, 200f, 40f).sceneObject.AddComponent<InputField>();
        Focus();
        // Wait, so that the next click is not a double click.
        Person.Wait(30);
        Person.Do(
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
        Assert.Equal(("Mei!", "secret"), (field.text, next.text));
    }

    [Fact]
    public void TheCaretCanBePlacedBeforeTheFieldIsSeen()
    {
        field.text = "stored";
        field.sceneObject.SetActive(false);
        InputField copy = Engine.Object.Instantiate(field);
        copy.caretPosition = 3;
        Assert.Equal(("stored", 3), (copy.text, copy.caretPosition));
    }

    [Fact]
    public void NothingIsWrittenIntoAFieldThatCannotBeUsed()
    {
        Focus();
        Person.Write("a");
        field.interactable = false;
        Person.Write("b");
        Assert.Equal(["a", "end a"], told);
        Assert.False(field.isFocused);
    }

    [Fact]
    public void AFieldThatWasClosedIsWrittenIntoAgain()
    {
        Focus();
        Person.Write("a");
        field.sceneObject.SetActive(false);
        field.sceneObject.SetActive(true);
        // Wait, so that the next click is not a double click.
        Person.Wait(30);
        Focus();
        Person.Write("b");
        Assert.Equal("ab", field.text);
    }

    [Fact]
    public void OnlyWhatFitsIsWritten()
    {
        Focus();
        field.characterLimit = 6;
        Person.Write("12345😀7");
        Assert.Equal("12345", field.text);
        field.characterLimit = 0;
        field.text = "";
        field.contentType = InputContent.Decimal;
        Person.Write("-1a.2.5-");
        Assert.Equal("-1.25", field.text);
        field.contentType = InputContent.Password;
        field.text = "秘密😀";
        Assert.Equal("•••", field.textComponent!.text);
        Clipboard.text = "kept";
        Person.TypeWith(KeyCode.LeftControl, KeyCode.A, KeyCode.C);
        Assert.Equal("kept", Clipboard.text);
        field.contentType = InputContent.Anything;
        Assert.Equal("秘密😀", field.textComponent.text);
        field.onValidateInput = (text, place, added) => added == 'b' ? '\0' : char.ToUpperInvariant(added);
        Person.Write("abc\n");
        Assert.Equal("AC ", field.text);
    }

    [Fact]
    public void AHugeTextIsPastedAndEdited()
    {
        Focus();
        Clipboard.text = string.Concat(Enumerable.Repeat("a\u0001\u001b😀", 250_000));
        Person.TypeWith(KeyCode.LeftControl, KeyCode.V);
        Assert.Equal(750_000, field.text.Length);
        Person.Type(KeyCode.Backspace);
        Assert.EndsWith("😀a", field.text, StringComparison.Ordinal);
        // The entire text is a single word.
        Person.TypeWith(KeyCode.LeftControl, KeyCode.LeftArrow);
        Assert.Equal(0, field.caretPosition);
        Person.TypeWith(KeyCode.LeftControl, KeyCode.Z, KeyCode.Z);
        Assert.Equal("", field.text);
    }

    [Fact]
    public void ThePointerSelectsAndLongTextsFollowTheCaret()
    {
        Focus();
        field.text = "The ferry leaves at noon, and not before";
        Person.Type(KeyCode.End);
        Assert.True(field.textComponent!.rectTransform.anchoredPosition.x < -50f);
        Person.Type(KeyCode.Home);
        Assert.Equal(0f, field.textComponent.rectTransform.anchoredPosition.x);
        field.textComponent.alignment = Alignment.MiddleRight;
        Person.Type(KeyCode.Home);
        Assert.True(field.textComponent.rectTransform.anchoredPosition.x > 50f);
        field.textComponent.alignment = Alignment.MiddleLeft;
        // The end of the text stays at the edge while the text gets shorter.
        Person.Type(KeyCode.End, KeyCode.Backspace, KeyCode.Backspace);
        Assert.Equal(field.textComponent.rectTransform.rect.width - 2f, EndOfText(), 0.01f);
        Person.Write("re");
        Person.Type(KeyCode.Home);
        // Wait, so that the next press is not a double click.
        Person.Wait(30);
        Person.Pull(38f, 96f, 140f, 96f);
        Person.LetGo();
        Assert.Equal(0, field.selectionAnchor);
        Assert.InRange(field.caretPosition, 7, 12);
        Reference.Check(DrawFrame(), "Selection");
        Person.Wait(30);
        Person.Click(100f, 96f);
        Person.Click(100f, 96f);
        Person.Write("boat");
        Assert.Equal("The boat leaves at noon, and not before", field.text);
        Person.Click(10f, 10f);
        Assert.StartsWith("end The boat", told[^1], StringComparison.Ordinal);

        float EndOfText() => field.textComponent.preferredWidth + field.textComponent.rectTransform.anchoredPosition.x;
    }

    [Fact]
    public void TheCaretStaysAtTheTextWhenTheFieldGrows()
    {
        Focus();
        Person.Write("abc");
        // Wait until the highlight color of the field has faded in.
        Person.Wait(30);
        field.rectTransform.sizeDelta = new(240f, 60f);
        Person.Wait(1);
        Color[] seen = PixelsOf(DrawFrame());
        Person.Type(KeyCode.End);
        Assert.Equal(PixelsOf(DrawFrame()), seen);
    }

    [Fact]
    public void TheCaretStaysAtTheTextWhenThatLooksDifferent()
    {
        Focus();
        Person.Wait(20);
        Person.Write("abc");
        Label label = field.textComponent!;
        foreach (Action change in (Action[])[() => label.fontSize = 12f, () => label.alignment = Alignment.MiddleRight])
        {
            change();
            Person.Wait(1);
            Color[] seen = PixelsOf(DrawFrame());
            Person.Type(KeyCode.End);
            Assert.Equal(PixelsOf(DrawFrame()), seen);
        }
    }

    [Fact]
    public void TheTextStaysWhereAScriptHasPutIt()
    {
        // For example, the script makes space for an icon after the field has created its label.
        RectTransform label = field.textComponent!.rectTransform;
        label.anchoredPosition = new(20f, 0f);
        Focus();
        Person.Write("a text that is too long for the field by far");
        Assert.True(label.anchoredPosition.x < -50f);
        Label copied = Engine.Object.Instantiate(field, canvas.transform).textComponent!;
        Assert.Equal(20f, copied.rectTransform.anchoredPosition.x, 0.01f);
        Engine.Object.Destroy(copied.transform.parent!.sceneObject);
        Person.Click(10f, 10f);
        Assert.Equal(20f, label.anchoredPosition.x, 0.01f);
        label.anchoredPosition = new(30f, 0f);
        field.text = "short";
        Assert.Equal(30f, label.anchoredPosition.x, 0.01f);
    }

    [Fact]
    public void TheTextStaysWhereALayoutPutsIt()
    {
        field.sceneObject.AddComponent<RowLayout>();
        Focus();
        foreach (char letter in "aWb")
        {
            Person.Write($"{letter}");
            Person.Wait(2);
            AssertAtLeftEdge(field);
        }
        InputField copy = Engine.Object.Instantiate(field, canvas.transform);
        Person.Write("W");
        Person.Click(10f, 10f);
        Person.Wait(2);
        AssertAtLeftEdge(copy);
        AssertAtLeftEdge(field);

        // The end of a long text is visible during typing.
        Engine.Object.Destroy(copy.sceneObject);
        Person.Wait(30);
        Focus();
        for (int i = 0; i < 3; i++)
        {
            Person.Write(" a text that is too long");
            Person.Wait(1);
            RectTransform label = field.textComponent!.rectTransform;
            float end = label.localPosition.x + label.rect.xMin + field.textComponent.preferredWidth;
            Assert.Equal(field.rectTransform.rect.xMax - 2f, end, 0.01f);
        }
        Person.Type(KeyCode.Home);
        AssertAtLeftEdge(field);

        static void AssertAtLeftEdge(InputField field)
        {
            RectTransform label = field.textComponent!.rectTransform;
            Assert.Equal(field.rectTransform.rect.xMin, label.localPosition.x + label.rect.xMin, 0.01f);
        }
    }

    [Fact]
    public void LinesAreWalkedThrough()
    {
        field.multiLine = true;
        field.rectTransform.sizeDelta = new(200f, 100f);
        Focus();
        Person.Write("first");
        Person.Type(KeyCode.Return);
        Person.Write("x\nthird");
        Person.Type(KeyCode.UpArrow, KeyCode.UpArrow, KeyCode.End);
        Assert.Equal(5, field.caretPosition);
        Person.Type(KeyCode.DownArrow);
        Assert.Equal(7, field.caretPosition);
        Person.Type(KeyCode.DownArrow, KeyCode.DownArrow);
        Assert.Equal(13, field.caretPosition);
    }

    void Focus() => Person.Click(128f, 96f);
}

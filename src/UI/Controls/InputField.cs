using Engine.Events;

namespace Engine.UI;

/// <summary>What can be written into a field.</summary>
[ScriptApi]
public enum InputContent
{
    Anything = 0,

    /// <summary>A whole number.</summary>
    Integer = 1,
    Decimal = 2,

    /// <summary>Anything, shown as dots, and not to be copied.</summary>
    Password = 3,
}

/// <summary>Says what becomes of a character that is written at a place of the text: '\0' for nothing.</summary>
public delegate char ValidateInput(string text, int place, char added);

/// <summary>
/// A text that the player writes, also by an input method, as for Chinese. Its label is the one below it, or one that it makes itself.
/// </summary>
[ScriptApi]
public sealed partial class InputField
    : Selectable,
        IUpdateSelectedHandler,
        IInitializePotentialDragHandler,
        IDragHandler,
        IPointerClickHandler,
        IStoreHooks
{
    readonly TextEdit edit = new();

    [Stored("text")]
    string stored = "";

    [Stored("contentType")]
    InputContent content;

    /// <summary>Shows the text.</summary>
    public Label? textComponent;

    /// <summary>Seen while there is no text.</summary>
    public Graphic? placeholder;

    /// <summary>The Return key begins a new line; otherwise it ends the writing.</summary>
    public bool multiLine;

    /// <summary>The text can be selected and copied only.</summary>
    public bool readOnly;

    /// <summary>0 for a text of any length.</summary>
    public int characterLimit;
    public Color selectionColor = new(0.35f, 0.6f, 1f, 0.45f);

    /// <summary>The text has changed.</summary>
    public InputEvent onValueChanged = new();

    /// <summary>The Return key was typed.</summary>
    public InputEvent onSubmit = new();

    /// <summary>The player has left the field.</summary>
    public InputEvent onEndEdit = new();

    public ValidateInput? onValidateInput { get; set; }

    /// <summary>A password can be seen as soon as it is none any more.</summary>
    public InputContent contentType
    {
        get => content;
        set
        {
            content = value;
            Show();
        }
    }

    public string text
    {
        get => stored;
        set => Set(value, isTold: true);
    }

    /// <summary>What is typed goes to the field.</summary>
    public bool isFocused { get; private set; }

    /// <summary>Where the next character comes to stand.</summary>
    public int caretPosition
    {
        get => edit.Caret;
        set => Edit(() => edit.MoveTo(value));
    }

    /// <summary>The other end of what is selected.</summary>
    public int selectionAnchor => edit.Anchor;

    public void SetTextWithoutNotify(string text) => Set(text, isTold: false);

    public void SelectAll() => Edit(() => edit.Select(0, stored.Length));

    public override void Start()
    {
        base.Start();
        FindLabel();
        Show();
    }

    public override void OnEnable()
    {
        base.OnEnable();
        Show();
    }

    public override void OnDisable()
    {
        Leave();
        base.OnDisable();
    }

    /// <summary>It may be selected already, and nobody writes into it: since it was switched off and on again, for one.</summary>
    public override void Select()
    {
        base.Select();
        if (EventSystem.current.selected == sceneObject)
            Focus();
    }

    public override void OnSelect(EventData eventData)
    {
        base.OnSelect(eventData);
        Focus();
    }

    public override void OnDeselect(EventData eventData)
    {
        base.OnDeselect(eventData);
        Leave();
    }

    public override void OnPointerDown(PointerEventData eventData)
    {
        base.OnPointerDown(eventData);
        if (eventData.button != 0 || !isFocused)
            return;
        int place = PlaceAt(eventData);
        bool selects = Input.GetKey(KeyCode.LeftShift) || Input.GetKey(KeyCode.RightShift);
        Edit(() =>
        {
            if (eventData.clickCount == 2)
                edit.SelectWord(place);
            else if (eventData.clickCount > 2)
                edit.Select(0, stored.Length);
            else
                edit.MoveTo(place, selects);
        });
    }

    /// <summary>So that clicks are counted.</summary>
    public void OnPointerClick(PointerEventData eventData) { }

    public void OnInitializePotentialDrag(PointerEventData eventData) => eventData.useDragThreshold = false;

    public void OnDrag(PointerEventData eventData)
    {
        if (eventData.button != 0 || !isFocused || eventData.clickCount > 1)
            return;
        int place = PlaceAt(eventData);
        Edit(() => edit.MoveTo(place, selects: true));
    }

    void IStoreHooks.BeforeStoring() { }

    /// <summary>Scripts may place the caret before the field is seen for the first time.</summary>
    void IStoreHooks.AfterLoading() => edit.Reset(stored);

    void Focus()
    {
        if (isFocused || !isActiveAndEnabled || !IsInteractable())
            return;
        isFocused = true;
        Frame.UILayout.Add(FollowLabel);
        Show();
    }

    void Leave()
    {
        if (!isFocused)
            return;
        isFocused = false;
        Frame.UILayout.Remove(FollowLabel);
        TextInput.End();
        Show();
        onEndEdit.Invoke(stored);
    }

    void Set(string? value, bool isTold)
    {
        value ??= "";
        if (!multiLine)
            value = value.ReplaceLineEndings(" ");
        if (stored == value)
            return;
        edit.Reset(value);
        Take(isTold);
    }

    /// <summary>Does something to the text, and shows and tells what has come of it.</summary>
    void Edit(Action change)
    {
        change();
        Take(isTold: true);
    }

    void Take(bool isTold)
    {
        bool isChanged = stored != edit.Text;
        stored = edit.Text;
        Show();
        if (isChanged && isTold)
            onValueChanged.Invoke(stored);
    }
}

/// <summary>Brings the text along.</summary>
[ScriptApi]
public sealed class InputEvent : ValueEvent<string>;

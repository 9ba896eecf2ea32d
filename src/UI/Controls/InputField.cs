using Engine.Events;

namespace Engine.UI;

/// <summary>Specifies which text an input field accepts.</summary>
[ScriptApi]
public enum InputContent
{
    Anything = 0,

    /// <summary>A whole number.</summary>
    Integer = 1,
    Decimal = 2,

    /// <summary>Any text. It is displayed as dots and cannot be copied.</summary>
    Password = 3,
}

/// <summary>
/// Returns the character that is inserted for a typed character, or '\0' to reject it. <c>place</c> is the index at which it is
/// inserted.
/// </summary>
public delegate char ValidateInput(string text, int place, char added);

/// <summary>
/// A field in which the player writes a text. It supports input methods, for example for Chinese. If no
/// <see cref="textComponent"/> is set, the field uses the first label below it, or creates one.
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
    readonly TextEditor editor = new();

    [Stored("text")]
    string storedText = "";

    [Stored("contentType")]
    InputContent storedContentType;

    public Label? textComponent;

    /// <summary>The element that is displayed while the text is empty.</summary>
    public Graphic? placeholder;

    /// <summary>
    /// Whether the Return key starts a new line. Otherwise, and always together with the Ctrl key, it ends the input and raises
    /// <see cref="onSubmit"/>.
    /// </summary>
    public bool multiLine;

    /// <summary>Whether the text can only be selected and copied.</summary>
    public bool readOnly;

    /// <summary>
    /// The maximum length of the text that the player can enter, or 0 for no limit. Scripts can set a longer text.
    /// </summary>
    public int characterLimit;
    public Color selectionColor = new(0.35f, 0.6f, 1f, 0.45f);

    /// <summary>Raised with the new text when it has changed.</summary>
    public InputEvent onValueChanged = new();

    /// <summary>
    /// Raised with the text when the player has submitted it with the Return key. See <see cref="multiLine"/>.
    /// </summary>
    public InputEvent onSubmit = new();

    /// <summary>Raised with the text when the field has stopped receiving keyboard input.</summary>
    public InputEvent onEndEdit = new();

    public ValidateInput? onValidateInput { get; set; }

    /// <summary>
    /// Gets or sets which text the field accepts. If this changes from Password to another value, the text becomes visible.
    /// </summary>
    public InputContent contentType
    {
        get => storedContentType;
        set
        {
            storedContentType = value;
            UpdateDisplay();
        }
    }

    public string text
    {
        get => storedText;
        set => Set(value, notifies: true);
    }

    /// <summary>Gets whether the field receives keyboard input.</summary>
    public bool isFocused { get; private set; }

    /// <summary>Gets or sets the index at which the next character is inserted.</summary>
    public int caretPosition
    {
        get => editor.Caret;
        set => ApplyEdit(() => editor.MoveTo(value));
    }

    /// <summary>Gets the index of the end of the selection that is not at the caret.</summary>
    public int selectionAnchor => editor.Anchor;

    public void SetTextWithoutNotify(string text) => Set(text, notifies: false);

    public void SelectAll() => ApplyEdit(() => editor.Select(0, storedText.Length));

    public override void Start()
    {
        base.Start();
        EnsureLabel();
        UpdateDisplay();
    }

    public override void OnEnable()
    {
        base.OnEnable();
        UpdateDisplay();
    }

    public override void OnDisable()
    {
        EndInput();
        base.OnDisable();
    }

    /// <summary>
    /// Selects the field and starts the input. This also works if the field is already selected but inactive, for example after
    /// it was disabled and enabled again.
    /// </summary>
    public override void Select()
    {
        base.Select();
        if (EventSystem.current.selected == sceneObject)
            BeginInput();
    }

    public override void OnSelect(EventData eventData)
    {
        base.OnSelect(eventData);
        BeginInput();
    }

    public override void OnDeselect(EventData eventData)
    {
        base.OnDeselect(eventData);
        EndInput();
    }

    public override void OnPointerDown(PointerEventData eventData)
    {
        base.OnPointerDown(eventData);
        if (eventData.button != 0 || !isFocused)
            return;
        int index = GetIndexAt(eventData);
        bool selects = Input.GetKey(KeyCode.LeftShift) || Input.GetKey(KeyCode.RightShift);
        ApplyEdit(() =>
        {
            if (eventData.clickCount == 2)
                editor.SelectWord(index);
            else if (eventData.clickCount > 2)
                editor.Select(0, storedText.Length);
            else
                editor.MoveTo(index, selects);
        });
    }

    /// <summary>Does nothing. The handler is needed so that clicks are counted.</summary>
    public void OnPointerClick(PointerEventData eventData) { }

    public void OnInitializePotentialDrag(PointerEventData eventData) => eventData.useDragThreshold = false;

    public void OnDrag(PointerEventData eventData)
    {
        if (eventData.button != 0 || !isFocused || eventData.clickCount > 1)
            return;
        int index = GetIndexAt(eventData);
        ApplyEdit(() => editor.MoveTo(index, selects: true));
    }

    void IStoreHooks.BeforeStoring() { }

    /// <summary>Initializes the editor, because scripts may set the caret before the field is first displayed.</summary>
    void IStoreHooks.AfterLoading() => editor.Reset(storedText);

    void BeginInput()
    {
        if (isFocused || !isActiveAndEnabled || !IsInteractable())
            return;
        isFocused = true;
        Frame.UILayout.Add(UpdateIfLabelChanged);
        UpdateDisplay();
    }

    void EndInput()
    {
        if (!isFocused)
            return;
        isFocused = false;
        Frame.UILayout.Remove(UpdateIfLabelChanged);
        TextInput.End();
        UpdateDisplay();
        onEndEdit.Invoke(storedText);
    }

    void Set(string? value, bool notifies)
    {
        value ??= "";
        if (!multiLine)
            value = value.ReplaceLineEndings(" ");
        if (storedText == value)
            return;
        editor.Reset(value);
        UpdateText(notifies);
    }

    /// <summary>Changes the text with an action, displays the result and notifies the listeners.</summary>
    void ApplyEdit(Action change)
    {
        change();
        UpdateText(notifies: true);
    }

    void UpdateText(bool notifies)
    {
        bool isChanged = storedText != editor.Text;
        storedText = editor.Text;
        UpdateDisplay();
        if (isChanged && notifies)
            onValueChanged.Invoke(storedText);
    }
}

/// <summary>An event with the text of an input field.</summary>
[ScriptApi]
public sealed class InputEvent : ValueEvent<string>;

using Engine.Events;

namespace Engine.UI;

/// <summary>
/// Displays the selected option, and a list of all options when it is clicked. The list is a copy of <see cref="template"/>, and
/// its entries are copies of the first button in the template. Without a template, a default list is used.
/// </summary>
[ScriptApi]
public partial class Dropdown : Selectable, IPointerClickHandler, ISubmitHandler, ICancelHandler
{
    [Stored("value")]
    int selectedIndex;

    /// <summary>The open list. It is stored, so that a copy of an open dropdown can find and destroy the copied list.</summary>
    [Stored]
    SceneObject? list;
    SceneObject? blocker;

    /// <summary>The template for the list: an inactive object below the dropdown.</summary>
    public RectTransform? template;

    /// <summary>The label that displays the text of the selected option.</summary>
    public Label? captionText;

    /// <summary>The element that displays the image of the selected option.</summary>
    public Image? captionImage;

    /// <summary>The options. Call <see cref="RefreshShownValue"/> after changing them.</summary>
    public List<DropdownOption> options = [];

    /// <summary>Raised with the index of the new option when another option is selected.</summary>
    public DropdownEvent onValueChanged = new();

    /// <summary>Gets or sets the index of the selected option.</summary>
    public int value
    {
        get => selectedIndex;
        set => Set(value, notifies: true);
    }

    public bool isShown => list.Exists();

    public void SetValueWithoutNotify(int value) => Set(value, notifies: false);

    public void AddOptions(IEnumerable<DropdownOption> newOptions)
    {
        options.AddRange(newOptions);
        RefreshShownValue();
    }

    public virtual void ClearOptions()
    {
        options.Clear();
        selectedIndex = 0;
        RefreshShownValue();
    }

    /// <summary>
    /// Updates the displayed option after the options were changed. An open list is closed, because it contains the previous
    /// options.
    /// </summary>
    public void RefreshShownValue()
    {
        if (isShown)
            Close();
        ShowSelectedOption();
    }

    void ShowSelectedOption()
    {
        DropdownOption option = (uint)selectedIndex < (uint)options.Count ? options[selectedIndex] : new();
        option.DisplayIn(captionText, captionImage);
    }

    public override void OnCreate()
    {
        base.OnCreate();
        // Destroy the list that was copied with an open dropdown.
        Hide();
    }

    public override void Start()
    {
        base.Start();
        ShowSelectedOption();
    }

    public override void OnDisable()
    {
        Hide();
        base.OnDisable();
    }

    public void OnPointerClick(PointerEventData eventData)
    {
        if (eventData.button == 0)
            Show();
    }

    public void OnSubmit(EventData eventData) => Show();

    public void OnCancel(EventData eventData)
    {
        if (isShown)
            CloseByKey();
    }

    void Set(int newValue, bool notifies)
    {
        newValue = Math.Clamp(newValue, 0, Math.Max(0, options.Count - 1));
        if (newValue == selectedIndex)
            return;
        selectedIndex = newValue;
        ShowSelectedOption();
        if (notifies)
            onValueChanged.Invoke(selectedIndex);
    }
}

/// <summary>An option of a dropdown: a text, an image or both.</summary>
[ScriptApi]
[Stored]
public sealed class DropdownOption
{
    public string text = "";

    [Stored("image")]
    SpriteReference imageReference;

    public DropdownOption() { }

    public DropdownOption(string text) => this.text = text;

    public DropdownOption(string text, Sprite? image) => (this.text, this.image) = (text, image);

    public Sprite? image
    {
        get => imageReference.Value;
        set => imageReference = new(value);
    }

    internal void DisplayIn(Label? label, Image? element)
    {
        if (label.Exists())
            label.text = text;
        if (!element.Exists())
            return;
        element.sprite = image;
        element.enabled = image.Exists();
    }
}

/// <summary>An event with the index of the selected option.</summary>
[ScriptApi]
public sealed class DropdownEvent : ValueEvent<int>;

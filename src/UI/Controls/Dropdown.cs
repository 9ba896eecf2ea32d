using Engine.Events;

namespace Engine.UI;

/// <summary>
/// Shows one of several options, and all of them in a list when it is clicked. The list is a copy of <see cref="template"/>, and its
/// entries are copies of the first button in that; without a template it is a plain one.
/// </summary>
[ScriptApi]
public partial class Dropdown : Selectable, IPointerClickHandler, ISubmitHandler, ICancelHandler
{
    [Stored("value")]
    int chosen;

    /// <summary>The open list. In the copy of an open dropdown it is the one that was copied with it.</summary>
    [Stored]
    SceneObject? list;
    SceneObject? blocker;

    /// <summary>How the list looks: an object that is off, below the dropdown.</summary>
    public RectTransform? template;

    /// <summary>Shows the text of the chosen option.</summary>
    public Label? captionText;

    /// <summary>Shows its image.</summary>
    public Image? captionImage;

    /// <summary>Who changes them says so by <see cref="RefreshShownValue"/>.</summary>
    public List<DropdownOption> options = [];

    /// <summary>Another option is chosen; its number comes along.</summary>
    public DropdownEvent onValueChanged = new();

    /// <summary>The number of the chosen option.</summary>
    public int value
    {
        get => chosen;
        set => Set(value, isTold: true);
    }

    /// <summary>The list is open.</summary>
    public bool isShown => list.Exists();

    public void SetValueWithoutNotify(int value) => Set(value, isTold: false);

    public void AddOptions(IEnumerable<DropdownOption> added)
    {
        options.AddRange(added);
        RefreshShownValue();
    }

    public virtual void ClearOptions()
    {
        options.Clear();
        chosen = 0;
        RefreshShownValue();
    }

    /// <summary>Shows the chosen option as it is now. An open list has the former ones, and closes.</summary>
    public void RefreshShownValue()
    {
        if (isShown)
            Leave();
        ShowChosen();
    }

    void ShowChosen()
    {
        DropdownOption shown = (uint)chosen < (uint)options.Count ? options[chosen] : new();
        shown.ShowIn(captionText, captionImage);
    }

    public override void OnCreate()
    {
        base.OnCreate();
        // Its entries belong to nobody.
        Hide();
    }

    public override void Start()
    {
        base.Start();
        ShowChosen();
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
            LeaveByKey();
    }

    void Set(int wanted, bool isTold)
    {
        wanted = Math.Clamp(wanted, 0, Math.Max(0, options.Count - 1));
        if (wanted == chosen)
            return;
        chosen = wanted;
        ShowChosen();
        if (isTold)
            onValueChanged.Invoke(chosen);
    }
}

/// <summary>A text, an image or both.</summary>
[ScriptApi]
[Stored]
public sealed class DropdownOption
{
    public string text = "";

    [Stored("image")]
    SpritePicture picture;

    public DropdownOption() { }

    public DropdownOption(string text) => this.text = text;

    public DropdownOption(string text, Sprite? image) => (this.text, this.image) = (text, image);

    public Sprite? image
    {
        get => picture.Value;
        set => picture = new(value);
    }

    internal void ShowIn(Label? label, Image? element)
    {
        if (label.Exists())
            label.text = text;
        if (!element.Exists())
            return;
        element.sprite = image;
        element.enabled = image.Exists();
    }
}

/// <summary>Brings the number of the chosen option along.</summary>
[ScriptApi]
public sealed class DropdownEvent : ValueEvent<int>;

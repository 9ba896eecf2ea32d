namespace Engine.UI;

/// <summary>The state of a control, which determines its appearance.</summary>
[ScriptApi]
public enum ControlState
{
    Normal = 0,

    /// <summary>The pointer is over the control.</summary>
    Highlighted = 1,
    Pressed = 2,

    /// <summary>The control receives keyboard input.</summary>
    Selected = 3,

    /// <summary>The control cannot be used at the moment.</summary>
    Disabled = 4,
}

/// <summary>The colors by which the element of a control is multiplied, one for each state of the control.</summary>
[ScriptApi]
[Stored]
public sealed class ControlColors
{
    [Stored]
    public Color normal
    {
        get;
        set => Set(ref field, value);
    } = Color.white;

    [Stored]
    public Color highlighted
    {
        get;
        set => Set(ref field, value);
    } = new(0.9f, 0.9f, 0.9f);

    [Stored]
    public Color pressed
    {
        get;
        set => Set(ref field, value);
    } = new(0.7f, 0.7f, 0.7f);

    [Stored]
    public Color selected
    {
        get;
        set => Set(ref field, value);
    } = new(0.95f, 0.95f, 0.95f);

    [Stored]
    public Color disabled
    {
        get;
        set => Set(ref field, value);
    } = new(0.7f, 0.7f, 0.7f, 0.5f);

    /// <summary>The duration of a color change in seconds.</summary>
    public float fadeDuration = 0.1f;

    /// <summary>
    /// Gets or sets a number that increases when controls must update their appearance, because scripts can change colors at any
    /// time.
    /// </summary>
    internal static int ChangeCount { get; set; }

    internal Color GetColor(ControlState state) =>
        state switch
        {
            ControlState.Highlighted => highlighted,
            ControlState.Pressed => pressed,
            ControlState.Selected => selected,
            ControlState.Disabled => disabled,
            _ => normal,
        };

    static void Set(ref Color field, Color value)
    {
        field = value;
        ChangeCount++;
    }
}

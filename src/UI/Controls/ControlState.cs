namespace Engine.UI;

/// <summary>How a control looks.</summary>
[ScriptApi]
public enum ControlState
{
    Normal = 0,

    /// <summary>The pointer is over it.</summary>
    Highlighted = 1,
    Pressed = 2,

    /// <summary>Keys go to it.</summary>
    Selected = 3,

    /// <summary>It cannot be used now.</summary>
    Disabled = 4,
}

/// <summary>What the colours of an element are multiplied by in each state of its control.</summary>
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

    /// <summary>Seconds from one colour to the next.</summary>
    public float fadeDuration = 0.1f;

    /// <summary>Grows whenever controls are to look different: scripts set colours when the control is there already.</summary>
    internal static int Changes { get; set; }

    internal Color Of(ControlState state) =>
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
        Changes++;
    }
}

namespace Engine.UI;

/// <summary>A group of toggles of which at most one is on.</summary>
[ScriptApi]
public sealed class UIToggleGroup : UIComponent
{
    /// <summary>
    /// Whether the first toggle is switched on if all toggles are off although <see cref="allowSwitchOff"/> is false.
    /// </summary>
    public bool m_EnsureValidState;

    readonly List<UIToggle> registeredToggles = [];

    /// <summary>
    /// The toggle that was switched on last. It may have been inactive, and therefore not registered in the group.
    /// </summary>
    internal UIToggle? lastSelected;

    /// <summary>Gets or sets whether all toggles may be off.</summary>
    [Stored("m_AllowSwitchOff")]
    public bool allowSwitchOff { get; set; }

    public UIToggle[] toggles => Toggles();

    public UIToggle[] Toggles() => [.. registeredToggles.Where(toggle => toggle.Exists())];

    public UIToggle[] ActiveToggles() => [.. registeredToggles.Where(toggle => toggle.Exists() && toggle.isOn)];

    public UIToggle? GetFirstActiveToggle() => registeredToggles.Find(toggle => toggle.Exists() && toggle.isOn);

    public bool AnyTogglesOn() => GetFirstActiveToggle() is not null;

    public void RegisterToggle(UIToggle toggle)
    {
        if (!registeredToggles.Contains(toggle))
            registeredToggles.Add(toggle);
    }

    public void UnregisterToggle(UIToggle toggle) => registeredToggles.Remove(toggle);

    /// <summary>Switches off all other toggles after a toggle was switched on.</summary>
    public void NotifyToggleOn(UIToggle? toggle, bool sendCallback)
    {
        if (toggle is null || !registeredToggles.Contains(toggle))
            throw new ArgumentException($"Toggle {toggle} is not part of UIToggleGroup {this}");
        foreach (UIToggle other in Toggles())
            if (other != toggle)
                other.SetIsOn(false, sendCallback);
    }

    /// <summary>
    /// Stores the toggle that was switched on, and switches off the previous one if that is inactive. The previous toggle would
    /// otherwise report its change only when it becomes active again, when its list item may belong to another entry.
    /// </summary>
    internal void SelectToggle(UIToggle toggle, bool sendCallback)
    {
        UIToggle? previous = lastSelected;
        lastSelected = toggle;
        if (previous != toggle && previous.Exists() && previous.group == this && !previous.IsActive())
            previous.SetIsOn(false, sendCallback);
    }

    /// <summary>
    /// Updates the group after a toggle that is on became active. Another toggle may have been switched on in the meantime.
    /// </summary>
    internal void OnToggleActivated(UIToggle toggle)
    {
        if (toggle == lastSelected)
            NotifyToggleOn(toggle, true);
        else if (ActiveToggles().Length > 1)
            toggle.SetIsOn(false, true);
    }

    public void EnsureValidState()
    {
        if (m_EnsureValidState && !allowSwitchOff && !AnyTogglesOn() && registeredToggles is [var first, ..] && first.Exists())
        {
            first.SetIsOn(true, true);
            NotifyToggleOn(first, true);
        }
        foreach (UIToggle extra in ActiveToggles().Skip(1))
            extra.SetIsOn(false, true);
    }

    public void SetAllTogglesOff(bool sendCallback)
    {
        bool previousValue = allowSwitchOff;
        allowSwitchOff = true;
        try
        {
            foreach (UIToggle toggle in Toggles())
                toggle.SetIsOn(false, sendCallback);
        }
        finally
        {
            allowSwitchOff = previousValue;
        }
    }

    public override void Start()
    {
        EnsureValidState();
        base.Start();
    }

    public override void OnEnable()
    {
        EnsureValidState();
        base.OnEnable();
    }
}

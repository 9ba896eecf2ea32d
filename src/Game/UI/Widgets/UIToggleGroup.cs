namespace Engine.UI;

/// <summary>A group of toggles of which only one is on.</summary>
[ScriptApi]
public sealed class UIToggleGroup : UIComponent
{
    /// <summary>Whether the first toggle is switched on if all toggles are off.</summary>
    public bool m_EnsureValidState;

    readonly List<UIToggle> m_Toggles = [];

    /// <summary>
    /// The toggle that was switched on last. It may have been inactive, and therefore not registered in the group.
    /// </summary>
    internal UIToggle? chosen;

    /// <summary>Gets or sets whether all toggles may be off.</summary>
    [Stored("m_AllowSwitchOff")]
    public bool allowSwitchOff { get; set; }

    public UIToggle[] toggles => Toggles();

    public UIToggle[] Toggles() => [.. m_Toggles.Where(toggle => toggle.Exists())];

    public UIToggle[] ActiveToggles() => [.. m_Toggles.Where(toggle => toggle.Exists() && toggle.isOn)];

    public UIToggle? GetFirstActiveToggle() => m_Toggles.Find(toggle => toggle.Exists() && toggle.isOn);

    public bool AnyTogglesOn() => GetFirstActiveToggle() is not null;

    public void RegisterToggle(UIToggle toggle)
    {
        if (!m_Toggles.Contains(toggle))
            m_Toggles.Add(toggle);
    }

    public void UnregisterToggle(UIToggle toggle) => m_Toggles.Remove(toggle);

    /// <summary>Switches off all other toggles after a toggle was switched on.</summary>
    public void NotifyToggleOn(UIToggle? toggle, bool sendCallback)
    {
        if (toggle is null || !m_Toggles.Contains(toggle))
            throw new ArgumentException($"Toggle {toggle} is not part of UIToggleGroup {this}");
        foreach (UIToggle other in Toggles())
            if (other != toggle)
                other.Set(false, sendCallback);
    }

    /// <summary>
    /// Stores the toggle that was switched on, and switches off the previous one if that is inactive. The previous toggle would
    /// otherwise report its change only when it becomes active again, when its list item may belong to another entry.
    /// </summary>
    internal void Choose(UIToggle toggle, bool sendCallback)
    {
        UIToggle? former = chosen;
        chosen = toggle;
        if (former != toggle && former.Exists() && former.group == this && !former.IsActive())
            former.Set(false, sendCallback);
    }

    /// <summary>
    /// Updates the group after a toggle that is on became active. Another toggle may have been switched on in the meantime.
    /// </summary>
    internal void TakeBack(UIToggle toggle)
    {
        if (toggle == chosen)
            NotifyToggleOn(toggle, true);
        else if (ActiveToggles().Length > 1)
            toggle.Set(false, true);
    }

    public void EnsureValidState()
    {
        if (m_EnsureValidState && !allowSwitchOff && !AnyTogglesOn() && m_Toggles is [var first, ..] && first.Exists())
        {
            first.Set(true, true);
            NotifyToggleOn(first, true);
        }
        foreach (UIToggle surplus in ActiveToggles().Skip(1))
            surplus.Set(false, true);
    }

    public void SetAllTogglesOff(bool sendCallback)
    {
        bool former = allowSwitchOff;
        allowSwitchOff = true;
        try
        {
            foreach (UIToggle toggle in Toggles())
                toggle.Set(false, sendCallback);
        }
        finally
        {
            allowSwitchOff = former;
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

namespace Engine.UI;

/// <summary>Of its toggles only one is on.</summary>
[ScriptApi]
public sealed class UIToggleGroup : UIComponent
{
    /// <summary>When none is on, the first one is switched on.</summary>
    public bool m_EnsureValidState;

    readonly List<UIToggle> m_Toggles = [];

    /// <summary>The one that was switched on last, also while its object was inactive and the group did not know it.</summary>
    internal UIToggle? chosen;

    /// <summary>All may be off.</summary>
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

    /// <summary>A toggle has been switched on: all others go off.</summary>
    public void NotifyToggleOn(UIToggle? toggle, bool sendCallback)
    {
        if (toggle is null || !m_Toggles.Contains(toggle))
            throw new ArgumentException($"Toggle {toggle} is not part of UIToggleGroup {this}");
        foreach (UIToggle other in Toggles())
            if (other != toggle)
                other.Set(false, sendCallback);
    }

    /// <summary>
    /// A toggle has been switched on. The one before it may be inactive, and would otherwise say only later that it is off: in a list its
    /// row could belong to another entry by then.
    /// </summary>
    internal void Choose(UIToggle toggle, bool sendCallback)
    {
        UIToggle? former = chosen;
        chosen = toggle;
        if (former != toggle && former.Exists() && former.group == this && !former.IsActive())
            former.Set(false, sendCallback);
    }

    /// <summary>A toggle that is on becomes active. Meanwhile another one may have been switched on.</summary>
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

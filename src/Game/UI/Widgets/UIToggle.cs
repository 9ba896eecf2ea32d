using Engine.Events;

namespace Engine.UI;

/// <summary>Returns whether a toggle accepts a click.</summary>
public delegate bool ToggleFilterDelegate();

/// <summary>A toggle that is on or off and displays different objects in each state. In a group, only one toggle is on.</summary>
[ScriptApi]
public sealed class UIToggle : Selectable, IPointerClickHandler, ISubmitHandler
{
    /// <summary>
    /// Gets or sets the function that is called for each click and decides whether the toggle accepts it. Null accepts all
    /// clicks.
    /// </summary>
    public ToggleFilterDelegate? filterEvent { get; set; }

    /// <summary>Gets or sets the objects that are active while the toggle is on.</summary>
    [Stored]
    public List<SceneObject> sel_go_list
    {
        get;
        set
        {
            field = value;
            ShowState();
        }
    } = [];

    /// <summary>Gets or sets the objects that are active while the toggle is off.</summary>
    [Stored]
    public List<SceneObject> normal_go_list
    {
        get;
        set
        {
            field = value;
            ShowState();
        }
    } = [];

    [Stored]
    UIToggleGroup? m_Group;

    public ToggleEvent onValueChanged = new();

    /// <summary>Raised for each click, even if the state does not change.</summary>
    public ToggleClickedEvent onClicked = new();

    [Stored]
    bool m_IsOn;

    bool isShowing;

    public bool isOn
    {
        get => m_IsOn;
        set => Set(value, true);
    }

    public UIToggleGroup? group
    {
        get => m_Group;
        set => SetToggleGroup(value, true);
    }

    public void SetIsOnWithoutNotify(bool value) => Set(value, false);

    /// <summary>Sets the state without applying the rules of the group.</summary>
    public void ForceSet(bool value, bool sendCallback)
    {
        m_IsOn = value;
        if (value)
            m_Group?.chosen = this;
        if (sendCallback)
            onValueChanged.Invoke(value);
        SetToggleGoActive();
    }

    public void OnPointerClick(PointerEventData eventData)
    {
        if (eventData.button != 0)
            return;
        onClicked.Invoke();
        InternalToggle();
    }

    public void OnSubmit(EventData eventData) => InternalToggle();

    public override void OnEnable()
    {
        base.OnEnable();
        SetToggleGroup(m_Group, false);
        if (m_IsOn && m_Group.Exists() && m_Group.IsActive())
            m_Group.TakeBack(this);
        ShowState();
    }

    public override void OnDisable()
    {
        SetToggleGroup(null, false);
        base.OnDisable();
    }

    public override void OnDestroy()
    {
        if (m_Group.Exists())
            m_Group.EnsureValidState();
        base.OnDestroy();
    }

    internal void Set(bool value, bool sendCallback)
    {
        if (value == m_IsOn)
            return;
        m_IsOn = value;
        if (
            m_Group.Exists()
            && m_Group.IsActive()
            && IsActive()
            && (m_IsOn || !m_Group.AnyTogglesOn() && !m_Group.allowSwitchOff)
        )
        {
            m_IsOn = true;
            m_Group.NotifyToggleOn(this, sendCallback);
        }
        if (m_IsOn)
            m_Group?.Choose(this, sendCallback);
        if (sendCallback)
            onValueChanged.Invoke(m_IsOn);
        SetToggleGoActive();
    }

    void InternalToggle()
    {
        if (IsActive() && IsInteractable() && (filterEvent is null || filterEvent()))
            Set(!m_IsOn, true);
    }

    void SetToggleGroup(UIToggleGroup? newGroup, bool setMemberValue)
    {
        UIToggleGroup? former = m_Group;
        if (former.Exists())
            former.UnregisterToggle(this);
        if (setMemberValue)
            m_Group = newGroup;
        if (m_Group.Exists() && IsActive())
            m_Group.RegisterToggle(this);
        if (newGroup.Exists() && newGroup != former && m_IsOn && IsActive())
            newGroup.NotifyToggleOn(this, true);
    }

    void ShowState()
    {
        // The lists may contain the toggle's own object, which would otherwise be deactivated and activated endlessly.
        if (IsActive() && !isShowing)
            SetToggleGoActive();
    }

    void SetToggleGoActive()
    {
        isShowing = true;
        Show(sel_go_list, m_IsOn);
        Show(normal_go_list, !m_IsOn);
        isShowing = false;

        static void Show(List<SceneObject> objects, bool shown)
        {
            // Objects that become active may change the list during the loop.
            for (int i = 0; i < objects.Count; i++)
                if (objects[i].Exists() && objects[i].activeSelf != shown)
                    objects[i].SetActive(shown);
        }
    }
}

/// <summary>An event with the new state of a toggle.</summary>
[ScriptApi]
public sealed class ToggleEvent : ValueEvent<bool>;

[ScriptApi]
public sealed class ToggleClickedEvent : EngineEvent;

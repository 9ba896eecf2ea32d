using Engine.Events;

namespace Engine.UI;

/// <summary>Returns whether a toggle accepts a click.</summary>
public delegate bool ToggleFilterDelegate();

/// <summary>
/// A toggle that is on or off and displays different objects in each state. In a group, at most one toggle is on.
/// </summary>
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
            UpdateObjects();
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
            UpdateObjects();
        }
    } = [];

    [Stored]
    UIToggleGroup? m_Group;

    public ToggleEvent onValueChanged = new();

    /// <summary>Raised for each click, even if the state does not change.</summary>
    public ToggleClickedEvent onClicked = new();

    [Stored]
    bool m_IsOn;

    bool isUpdatingObjects;

    public bool isOn
    {
        get => m_IsOn;
        set => SetIsOn(value, true);
    }

    public UIToggleGroup? group
    {
        get => m_Group;
        set => SetToggleGroup(value, true);
    }

    public void SetIsOnWithoutNotify(bool value) => SetIsOn(value, false);

    /// <summary>Sets the state without applying the rules of the group.</summary>
    public void ForceSet(bool value, bool sendCallback)
    {
        m_IsOn = value;
        if (value)
            m_Group?.lastSelected = this;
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
            m_Group.OnToggleActivated(this);
        UpdateObjects();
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

    internal void SetIsOn(bool value, bool sendCallback)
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
            m_Group?.SelectToggle(this, sendCallback);
        if (sendCallback)
            onValueChanged.Invoke(m_IsOn);
        SetToggleGoActive();
    }

    void InternalToggle()
    {
        if (IsActive() && IsInteractable() && (filterEvent is null || filterEvent()))
            SetIsOn(!m_IsOn, true);
    }

    void SetToggleGroup(UIToggleGroup? newGroup, bool setMemberValue)
    {
        UIToggleGroup? previousGroup = m_Group;
        if (previousGroup.Exists())
            previousGroup.UnregisterToggle(this);
        if (setMemberValue)
            m_Group = newGroup;
        if (m_Group.Exists() && IsActive())
            m_Group.RegisterToggle(this);
        if (newGroup.Exists() && newGroup != previousGroup && m_IsOn && IsActive())
            newGroup.NotifyToggleOn(this, true);
    }

    void UpdateObjects()
    {
        // The lists may contain the toggle's own object, which would otherwise be deactivated and activated endlessly.
        if (IsActive() && !isUpdatingObjects)
            SetToggleGoActive();
    }

    void SetToggleGoActive()
    {
        isUpdatingObjects = true;
        SetActive(sel_go_list, m_IsOn);
        SetActive(normal_go_list, !m_IsOn);
        isUpdatingObjects = false;

        static void SetActive(List<SceneObject> objects, bool isActive)
        {
            // Objects that become active may change the list during the loop.
            for (int i = 0; i < objects.Count; i++)
                if (objects[i].Exists() && objects[i].activeSelf != isActive)
                    objects[i].SetActive(isActive);
        }
    }
}

/// <summary>An event with the new state of a toggle.</summary>
[ScriptApi]
public sealed class ToggleEvent : ValueEvent<bool>;

[ScriptApi]
public sealed class ToggleClickedEvent : EngineEvent;

using AK.Wwise;
using Engine.Events;

namespace Engine.UI;

// Single clicks, double clicks and long presses. All times are real time, independent of the game's time scale.
public sealed partial class UITrigger
{
    /// <summary>The maximum time between the two clicks of a double click, in seconds.</summary>
    public float doubleClickTime = 0.2f;

    /// <summary>The time after which a press counts as a long press, in seconds.</summary>
    public float longPointerDownTime = 0.5f;

    /// <summary>The interval at which <see cref="onLongPointerContinueDown"/> is raised, in seconds.</summary>
    public float longPointerDownContinueTime = 0.15f;

    /// <summary>The object that was hit by the first click of a possible double click.</summary>
    SceneObject? m_LastPointerClick;
    double m_LastClickTimes;

    /// <summary>The time at which the current press started, or 0 after the long press was reported.</summary>
    double m_LastPointerDownTimes;
    double m_LastPointerContinueDownTimes;
    bool m_IsPointerDown;

    /// <summary>Gets the time of the last pointer event. Events can occur some time before the frame that handles them.</summary>
    double EventTime => Time.realtimeSinceStartup - (Time.unscaledTime - m_EventData!.time);

    void Press()
    {
        if (!IsUsable)
            return;
        if (onDoubleClick.count == 0)
            Click();
        else if (
            m_LastPointerClick is not null
            && m_LastPointerClick == m_EventData!.clicked
            && EventTime - m_LastClickTimes <= doubleClickTime
        )
        {
            m_LastPointerClick = null;
            onDoubleClick.Invoke(m_EventData);
        }
        else
        {
            // The time limit for the previous click may have expired in this frame.
            CheckClick();
            if (IsUsable)
                (m_LastPointerClick, m_LastClickTimes) = (m_EventData!.clicked, EventTime);
        }
    }

    /// <summary>Reports a single click when the time for a second click has expired.</summary>
    void CheckClick()
    {
        if (m_LastPointerClick is null || Time.realtimeSinceStartup - m_LastClickTimes <= doubleClickTime)
            return;
        if (IsUsable)
            Click();
        // Discard the click if the trigger is disabled. Otherwise it would be reported when the trigger is enabled again.
        m_LastPointerClick = null;
    }

    void Click()
    {
        m_LastPointerClick = null;
        onClick.Invoke(m_EventData!);
        if (onClick.count != 0)
            PassRaycast(EventKind.PointerClick);
        if (HasNotifiedNext)
            HasNotifiedNext = false;
        else
            UIWwiseEvent.PlayClick(m_uiWwiseEvent, sceneObject);
    }

    void CheckLongPress()
    {
        if (!m_IsPointerDown || !IsUsable)
            return;
        double now = Time.realtimeSinceStartup;
        if (onLongPointerDown.count >= 1 && m_LastPointerDownTimes != 0.0 && now - m_LastPointerDownTimes >= longPointerDownTime)
        {
            m_LastPointerDownTimes = 0.0;
            onLongPointerDown.Invoke(m_EventData!);
        }
        // The listener may have closed the panel.
        bool isHeld = m_IsPointerDown && IsUsable;
        if (isHeld && onLongPointerContinueDown.count >= 1 && now - m_LastPointerContinueDownTimes >= longPointerDownContinueTime)
        {
            m_LastPointerContinueDownTimes = now;
            onLongPointerContinueDown.Invoke(m_EventData!);
        }
    }
}

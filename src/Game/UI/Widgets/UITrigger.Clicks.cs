using AK.Wwise;
using Engine.Events;

namespace Engine.UI;

// Single and double clicks, and long presses. Times are those of the clock, whatever the game's time does.
public sealed partial class UITrigger
{
    /// <summary>Seconds within which a second click makes a double one.</summary>
    public float doubleClickTime = 0.2f;

    /// <summary>Seconds that make a press a long one.</summary>
    public float longPointerDownTime = 0.5f;

    /// <summary>Seconds from one report of a press that goes on to the next.</summary>
    public float longPointerDownContinueTime = 0.15f;

    /// <summary>What the first click of a double one may have hit.</summary>
    SceneObject? m_LastPointerClick;
    double m_LastClickTimes;

    /// <summary>0 once the long press has been reported.</summary>
    double m_LastPointerDownTimes;
    double m_LastPointerContinueDownTimes;
    bool m_IsPointerDown;

    /// <summary>When the last pointer event happened, which may have waited for its frame.</summary>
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
            // The time for the one before may have ended in this very frame.
            CheckClick();
            if (IsUsable)
                (m_LastPointerClick, m_LastClickTimes) = (m_EventData!.clicked, EventTime);
        }
    }

    /// <summary>The time for a second click is over.</summary>
    void CheckClick()
    {
        if (m_LastPointerClick is null || Time.realtimeSinceStartup - m_LastClickTimes <= doubleClickTime)
            return;
        if (IsUsable)
            Click();
        // It must not come out of nowhere once the trigger can be used again.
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
        // Whoever was told may have closed the panel.
        bool isHeld = m_IsPointerDown && IsUsable;
        if (isHeld && onLongPointerContinueDown.count >= 1 && now - m_LastPointerContinueDownTimes >= longPointerDownContinueTime)
        {
            m_LastPointerContinueDownTimes = now;
            onLongPointerContinueDown.Invoke(m_EventData!);
        }
    }
}

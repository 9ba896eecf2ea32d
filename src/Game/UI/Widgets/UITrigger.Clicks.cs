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
    SceneObject? lastClickedObject;
    double lastClickTime;

    /// <summary>The time at which the current press started, or 0 after the long press was reported.</summary>
    double pressStartTime;
    double lastContinueTime;
    bool isPointerDown;

    /// <summary>Gets the time of the last pointer event. Events can occur some time before the frame that handles them.</summary>
    double EventTime => Time.realtimeSinceStartup - (Time.unscaledTime - lastEventData!.time);

    void HandlePress()
    {
        if (!IsUsable)
            return;
        if (onDoubleClick.count == 0)
            ReportClick();
        else if (
            lastClickedObject is not null
            && lastClickedObject == lastEventData!.clicked
            && EventTime - lastClickTime <= doubleClickTime
        )
        {
            lastClickedObject = null;
            onDoubleClick.Invoke(lastEventData);
        }
        else
        {
            // The time limit for the previous click may have expired in this frame.
            CheckClick();
            if (IsUsable)
                (lastClickedObject, lastClickTime) = (lastEventData!.clicked, EventTime);
        }
    }

    /// <summary>Reports a single click when the time for a second click has expired.</summary>
    void CheckClick()
    {
        if (lastClickedObject is null || Time.realtimeSinceStartup - lastClickTime <= doubleClickTime)
            return;
        if (IsUsable)
            ReportClick();
        // Discard the click if the trigger is disabled. Otherwise it would be reported when the trigger is enabled again.
        lastClickedObject = null;
    }

    void ReportClick()
    {
        lastClickedObject = null;
        onClick.Invoke(lastEventData!);
        if (onClick.count != 0)
            PassRaycast(EventKind.PointerClick);
        if (HasNotifiedNext)
            HasNotifiedNext = false;
        else
            UIWwiseEvent.PlayClick(soundEvent, sceneObject);
    }

    void CheckLongPress()
    {
        if (!isPointerDown || !IsUsable)
            return;
        double now = Time.realtimeSinceStartup;
        if (onLongPointerDown.count >= 1 && pressStartTime != 0.0 && now - pressStartTime >= longPointerDownTime)
        {
            pressStartTime = 0.0;
            onLongPointerDown.Invoke(lastEventData!);
        }
        // The listener may have closed the panel.
        bool isPressed = isPointerDown && IsUsable;
        if (isPressed && onLongPointerContinueDown.count >= 1 && now - lastContinueTime >= longPointerDownContinueTime)
        {
            lastContinueTime = now;
            onLongPointerContinueDown.Invoke(lastEventData!);
        }
    }
}

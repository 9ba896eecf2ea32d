using AK.Wwise;
using Engine;
using Engine.Events;
using Engine.UI;

namespace VoskPallad;

/// <summary>
/// Calls functions of a script when a button or trigger of the panel is clicked, usually to close the panel. Buttons also play
/// their click sounds.
/// </summary>
[ScriptApi]
public sealed class AutoClose : Component
{
    UITrigger[]? triggers;
    Button[]? btns;

    /// <summary>Gets the event count from the file of the panel. The component does not use it.</summary>
    [Stored("_eventCount")]
    public int Count { get; private set; }

    /// <summary>Finds the buttons and triggers of the panel.</summary>
    public void Init()
    {
        triggers = sceneObject.GetComponentsInChildren<UITrigger>();
        btns = sceneObject.GetComponentsInChildren<Button>();
    }

    public void AddBtnAutoClose(Action call)
    {
        if (btns is null)
            return;
        Debug.Log($"AddBtnAutoClose {btns} {btns.Length}");
        foreach (Button button in btns)
        {
            // Play the sound first, because the call may destroy the panel.
            button.onClick.AddListener(() => PlayOnClickSound(button));
            button.onClick.AddListener(call);
        }
    }

    public void AddTriggerAutoClose(Action<EventData?> call)
    {
        foreach (UITrigger trigger in triggers ?? [])
            trigger.onClick.AddEventListener(call);
    }

    /// <summary>Does nothing: listeners that were added stay active.</summary>
    public void ClearAutoClose() { }

    /// <summary>Plays the click sound of a button, or the default click sound if the button has none.</summary>
    public static void PlayOnClickSound(Button button)
    {
        if (button.GetComponent<UIWwiseEvent>() is { } sound)
            sound.PlayOnClickSound();
        else
            UIWwiseEvent.PlayClick(null, button.sceneObject);
    }
}

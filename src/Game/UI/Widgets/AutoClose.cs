using AK.Wwise;
using Engine;
using Engine.Events;
using Engine.UI;

namespace VoskPallad;

/// <summary>Lets everything that can be clicked on a panel close it, and gives the buttons their sound.</summary>
[ScriptApi]
public sealed class AutoClose : Component
{
    UITrigger[]? _triggers;
    Button[]? _btns;

    /// <summary>As the file of the panel has it.</summary>
    [Stored("_eventCount")]
    public int Count { get; private set; }

    /// <summary>Finds the buttons and triggers of the panel.</summary>
    public void Init()
    {
        _triggers = sceneObject.GetComponentsInChildren<UITrigger>();
        _btns = sceneObject.GetComponentsInChildren<Button>();
    }

    public void AddBtnAutoClose(Action call)
    {
        if (_btns is null)
            return;
        Debug.Log($"AddBtnAutoClose {_btns} {_btns.Length}");
        foreach (Button button in _btns)
        {
            // Before the call, which may close the panel for good.
            button.onClick.AddListener(() => PlayOnClickSound(button));
            button.onClick.AddListener(call);
        }
    }

    public void AddTriggerAutoClose(Action<EventData?> call)
    {
        foreach (UITrigger trigger in _triggers ?? [])
            trigger.onClick.AddEventListener(call);
    }

    /// <summary>What listens already goes on listening.</summary>
    public void ClearAutoClose() { }

    /// <summary>The button's own sound, or else the common one.</summary>
    public static void PlayOnClickSound(Button button)
    {
        if (button.GetComponent<UIWwiseEvent>() is { } sound)
            sound.PlayOnClickSound();
        else
            UIWwiseEvent.PlayClick(null, button.sceneObject);
    }
}

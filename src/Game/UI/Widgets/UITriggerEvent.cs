using Engine.Events;

namespace Engine.UI;

/// <summary>
/// An event of a <see cref="UITrigger"/>. Only listeners that were added with <see cref="AddEventListener"/> make the trigger
/// pass events on and detect double clicks and long presses.
/// </summary>
[ScriptApi]
public sealed class UITriggerEvent : EngineEvent<EventData?>
{
    Action<EventData?>? countedListeners;

    /// <summary>Gets the number of listeners that were added with <see cref="AddEventListener"/>.</summary>
    public int count { get; private set; }

    public void AddEventListener(Action<EventData?> call)
    {
        AddListener(call);
        countedListeners += call;
        count++;
    }

    public void RemoveEventListener(Action<EventData?> call)
    {
        RemoveListener(call);
        Action<EventData?>? previous = countedListeners;
        countedListeners -= call;
        if (!ReferenceEquals(previous, countedListeners))
            count--;
    }

    public void Clear() => RemoveAllListeners();

    public override void RemoveAllListeners()
    {
        base.RemoveAllListeners();
        countedListeners = null;
        count = 0;
    }
}

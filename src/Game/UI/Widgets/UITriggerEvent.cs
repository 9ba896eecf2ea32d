using Engine.Events;

namespace Engine.UI;

/// <summary>
/// One of the events of a <see cref="UITrigger"/>. Who is counted makes the trigger pass it on; only for such listeners does it look for
/// double clicks and long presses.
/// </summary>
[ScriptApi]
public sealed class UITriggerEvent : EngineEvent<EventData?>
{
    Action<EventData?>? counted;

    /// <summary>The listeners that <see cref="AddEventListener"/> has added.</summary>
    public int count { get; private set; }

    public void AddEventListener(Action<EventData?> call)
    {
        AddListener(call);
        counted += call;
        count++;
    }

    public void RemoveEventListener(Action<EventData?> call)
    {
        RemoveListener(call);
        Action<EventData?>? former = counted;
        counted -= call;
        if (!ReferenceEquals(former, counted))
            count--;
    }

    public void Clear() => RemoveAllListeners();

    public override void RemoveAllListeners()
    {
        base.RemoveAllListeners();
        counted = null;
        count = 0;
    }
}

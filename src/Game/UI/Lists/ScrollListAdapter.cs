using Engine;
using Engine.Events;

namespace VoskEngine;

/// <summary>Gives the list of a scroll view its turn in each frame, and tells it when the view is gone.</summary>
[UpdateOrder(UpdateOrderAttribute.Lists)]
public sealed class ScrollListAdapter : Component
{
    public Action? onUpdate;
    internal Action? onEnd;

    public override void LateUpdate() => Listeners.Call(onUpdate);

    protected override void TakeApart()
    {
        base.TakeApart();
        Listeners.Call(onEnd);
    }
}

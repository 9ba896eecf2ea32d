using Engine;
using Engine.Events;

namespace VoskEngine;

/// <summary>Gives the list of a scroll view its turn in each frame.</summary>
[UpdateOrder(UpdateOrderAttribute.Lists)]
public sealed class ScrollListAdapter : Component
{
    public Action? onUpdate;

    public override void LateUpdate() => Listeners.Call(onUpdate);
}

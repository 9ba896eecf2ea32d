using Engine;
using Engine.Events;

namespace VoskEngine;

/// <summary>Updates the list of a scroll view in each frame and notifies it when the scroll view is destroyed.</summary>
[UpdateOrder(UpdateOrderAttribute.Lists)]
public sealed class ScrollListAdapter : Component
{
    public Action? onUpdate;
    internal Action? onDestroyed;

    public override void LateUpdate() => Listeners.Call(onUpdate);

    protected override void DestroyCore()
    {
        base.DestroyCore();
        Listeners.Call(onDestroyed);
    }
}

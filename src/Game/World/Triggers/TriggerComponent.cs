using System.Globalization;
using Engine;

namespace VoskEngine;

/// <summary>Hands on what an area of <see cref="TriggerManager"/> notices.</summary>
public sealed class TriggerComponent : Component
{
    [NotStored]
    public Action<long>? enterCallback;

    [NotStored]
    public Action<long>? leaveCallback;

    [NotStored]
    public int id;

    public override void OnDestroy() => TriggerManager.OnTriggerDelete(id);

    internal void Listen(CapsuleCollider shape)
    {
        shape.Entered += other => Tell(enterCallback, other);
        shape.Left += other => Tell(leaveCallback, other);
    }

    /// <summary>What has no number for a name, such as a wall, is nobody that scripts know.</summary>
    static void Tell(Action<long>? callback, Collider other)
    {
        if (callback is not null && long.TryParse(other.name, NumberStyles.Integer, CultureInfo.InvariantCulture, out long unit))
            callback(unit);
    }
}

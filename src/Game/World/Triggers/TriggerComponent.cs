using System.Globalization;
using Engine;

namespace VoskEngine;

/// <summary>Calls the callbacks of an area that <see cref="TriggerManager"/> has created.</summary>
public sealed class TriggerComponent : Component
{
    [NotStored]
    public Action<long>? enterCallback;

    [NotStored]
    public Action<long>? leaveCallback;

    [NotStored]
    public int id;

    public override void OnDestroy() => TriggerManager.OnTriggerDelete(id);

    internal void Subscribe(CapsuleCollider collider)
    {
        collider.Entered += other => Notify(enterCallback, other);
        collider.Left += other => Notify(leaveCallback, other);
    }

    /// <summary>Reports a collider to scripts if its name is a number. Other colliders, such as walls, are ignored.</summary>
    static void Notify(Action<long>? callback, Collider other)
    {
        if (
            callback is not null
            && long.TryParse(other.name, NumberStyles.Integer, CultureInfo.InvariantCulture, out long unitId)
        )
            callback(unitId);
    }
}

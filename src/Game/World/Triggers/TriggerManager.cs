using System.Globalization;
using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>Creates areas around scene objects that notify scripts when units enter or leave them.</summary>
[ScriptApi]
public static class TriggerManager
{
    static readonly Dictionary<int, SceneObject> triggerDict = [];
    static int triggerID;

    /// <summary>
    /// Creates an area in the form of an upright capsule that follows an object. The callbacks receive the ID of the unit, which
    /// is the name of its object.
    /// </summary>
    /// <returns>The ID of the area.</returns>
    public static int AddTrigger(
        SceneObject gameObject,
        float radius,
        float height,
        Action<long>? enterCallback,
        Action<long>? leaveCallback
    )
    {
        if (HotFix.Replaces(320, out int id, gameObject, radius, height, enterCallback, leaveCallback))
            return id;
        id = ++triggerID;
        var area = new SceneObject(id.ToString(CultureInfo.InvariantCulture));
        area.transform.SetParent(gameObject.transform, worldPositionStays: false);
        TriggerComponent trigger = area.AddComponent<TriggerComponent>();
        (trigger.id, trigger.enterCallback, trigger.leaveCallback) = (id, enterCallback, leaveCallback);
        CapsuleCollider collider = area.AddComponent<CapsuleCollider>();
        (collider.radius, collider.height, collider.isTrigger) = (radius, height, true);
        trigger.Subscribe(collider);
        triggerDict[id] = area;
        return id;
    }

    public static void DeleteTrigger(int trigger_id)
    {
        if (HotFix.Replaces(321, trigger_id))
            return;
        if (triggerDict.Remove(trigger_id, out SceneObject? area))
            Engine.Object.Destroy(area);
    }

    /// <summary>Removes the entry of an area that was destroyed.</summary>
    public static void OnTriggerDelete(int trigger_id)
    {
        if (HotFix.Replaces(322, trigger_id))
            return;
        triggerDict.Remove(trigger_id);
    }
}

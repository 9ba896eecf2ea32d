using System.Globalization;
using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>Areas around scene objects, which tell scripts who comes in and who leaves.</summary>
[ScriptApi]
public static class TriggerManager
{
    static readonly Dictionary<int, SceneObject> triggerDict = [];
    static int triggerID;

    /// <summary>Lets an upright capsule follow an object. Whoever enters or leaves it is told by the number that is its name.</summary>
    /// <returns>The number of the area, which no other one gets.</returns>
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
        CapsuleCollider shape = area.AddComponent<CapsuleCollider>();
        (shape.radius, shape.height, shape.isTrigger) = (radius, height, true);
        trigger.Listen(shape);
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

    /// <summary>An area has gone, whoever has destroyed it.</summary>
    public static void OnTriggerDelete(int trigger_id)
    {
        if (HotFix.Replaces(322, trigger_id))
            return;
        triggerDict.Remove(trigger_id);
    }
}

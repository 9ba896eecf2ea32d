using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>Lets a model carry things.</summary>
[ScriptApi]
public sealed class AttachUtil : Component
{
    /// <summary>The first active object of that name, from this one downwards.</summary>
    public Transform? FindChildByName(string boneName)
    {
        if (HotFix.Replaces(34, out Transform? result, this, boneName))
            return result;
        return Array.Find(sceneObject.GetComponentsInChildren<Transform>(), at => at.name == boneName);
    }

    /// <summary>Puts a thing under a bone; it stays where it is in the world. False when there is no such bone.</summary>
    public bool AttachTo(SceneObject obj, string boneName)
    {
        if (HotFix.Replaces(35, out bool result, this, obj, boneName))
            return result;
        if (FindChildByName(boneName) is not { } bone)
            return false;
        obj.transform.SetParent(bone);
        return true;
    }
}

using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>Attaches objects to the bones of a model.</summary>
[ScriptApi]
public sealed class AttachUtil : Component
{
    /// <summary>Returns the first active object with the given name among this object and its descendants, or null.</summary>
    public Transform? FindChildByName(string boneName)
    {
        if (HotFix.Replaces(34, out Transform? result, this, boneName))
            return result;
        return Array.Find(sceneObject.GetComponentsInChildren<Transform>(), child => child.name == boneName);
    }

    /// <summary>
    /// Makes an object a child of a bone and keeps its position in the world. Returns false if there is no such bone.
    /// </summary>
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

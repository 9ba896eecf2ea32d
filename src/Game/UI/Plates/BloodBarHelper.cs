using Engine;
using Engine.UI;
using ScriptHost;

namespace VoskEngine;

/// <summary>Positions UI elements, such as health bars, over bones of the model on the same object.</summary>
[ScriptApi]
[UpdateOrder(UpdateOrderAttribute.Followers + 1)]
public sealed class BloodBarHelper : Component
{
    /// <summary>A screen position far outside the visible area.</summary>
    static readonly Vector2 offscreenPosition = new(-100_000f, -100_000f);

    readonly Dictionary<string, List<SceneObject>> followObjDict = [];
    readonly Dictionary<string, Transform> modelBone = [];
    Vector3 point;

    public override void OnCreate() => HotFix.Replaces(323, this);

    public override void Start()
    {
        if (HotFix.Replaces(324, this))
            return;
    }

    /// <summary>
    /// Returns the first active object with a name in the model, which can be the model itself. Returns null if there is none.
    /// </summary>
    public Transform? GetBone(string boneName)
    {
        if (HotFix.Replaces(325, out Transform? bone, this, boneName))
            return bone;
        if (modelBone.TryGetValue(boneName, out bone) && PlateUtility.IsActivePart(this, bone))
            return bone;
        bone = FindBone(transform, boneName);
        if (bone is not null)
            modelBone[boneName] = bone;
        return bone;
    }

    public void AddFollow(string boneName, SceneObject follow)
    {
        if (HotFix.Replaces(326, this, boneName, follow))
            return;
        if (!followObjDict.TryGetValue(boneName, out var followers))
            followObjDict[boneName] = followers = [];
        followers.Add(follow);
    }

    public void RemoveFollow(string boneName, SceneObject follow)
    {
        if (HotFix.Replaces(327, this, boneName, follow))
            return;
        if (followObjDict.TryGetValue(boneName, out var followers))
            followers.Remove(follow);
    }

    public override void LateUpdate()
    {
        if (HotFix.Replaces(328, this) || Camera.main is not { } camera)
            return;
        Camera? uiCamera = PlateUtility.FindUICamera();
        foreach (var (name, followers) in followObjDict)
            for (int i = followers.Count - 1; i >= 0; i--)
                if (!followers[i].Exists())
                    followers.RemoveAt(i);
                else if (GetBone(name) is { } bone && followers[i].transform is RectTransform element)
                    PositionElement(element, camera.WorldToScreenPoint(bone.position), uiCamera);
    }

    /// <summary>
    /// Returns the first active object with a name in depth-first order, or null. Characters with their own bars, such as a rider
    /// on this model, are skipped.
    /// </summary>
    Transform? FindBone(Transform current, string name)
    {
        if (
            !current.Exists()
            || !current.sceneObject.activeInHierarchy
            || (current != transform && current.GetComponent<BloodBarHelper>() is not null)
        )
            return null;
        if (current.name == name)
            return current;
        for (int i = 0; i < current.childCount; i++)
            if (FindBone(current.GetChild(i), name) is { } match)
                return match;
        return null;
    }

    /// <summary>
    /// Moves elements outside the screen if the bone is behind the camera. Only scripts activate and deactivate them.
    /// </summary>
    void PositionElement(RectTransform element, Vector3 screenPoint, Camera? uiCamera)
    {
        Vector2 targetPoint = screenPoint.z > 0f ? new(screenPoint.x, screenPoint.y) : offscreenPosition;
        if (
            element.ScreenPointToWorldPoint(
                targetPoint,
                PlateUtility.GetCanvasCamera(PlateUtility.GetParentCanvas(element), uiCamera),
                out point
            )
        )
            element.position = point;
    }
}

using System.Runtime.CompilerServices;
using Engine;

namespace VoskPallad;

/// <summary>
/// Additional methods of scene objects for the game and its scripts. Methods that change all renderers of an object, and those
/// that record and restore layers, ignore inactive descendants.
/// </summary>
public static class GameObjectExtend
{
    /// <summary>The layer that objects keep when layers are set recursively.</summary>
    const int FixedLayer = 16;

    /// <summary>The name of the object that marks the position of UI above a character's head.</summary>
    internal const string HeadMarker = "ui_head";

    /// <summary>The scale below which a character is assumed to be growing to its final size.</summary>
    const float GrowingScaleLimit = 0.25f;

    /// <summary>The recorded layers by transform. Entries are removed together with their objects.</summary>
    static readonly ConditionalWeakTable<Transform, StrongBox<int>> gameObjectToLayer = [];

    /// <summary>The queue of the breadth-first search for bones. It is reused.</summary>
    static readonly Queue<Transform> searchQueue = [];

    /// <inheritdoc cref="FindBoneInChildrenBFS"/>
    public static Transform? GetBoneTransform(this SceneObject unit, string boneName) => unit.FindBoneInChildrenBFS(boneName);

    /// <summary>
    /// Searches the object and its descendants level by level and returns the first object with the given name, or null.
    /// Inactive objects are included.
    /// </summary>
    public static Transform? FindBoneInChildrenBFS(this SceneObject unit, string boneName) =>
        unit.FindBone(boneName, static _ => true);

    /// <summary>
    /// Like <see cref="FindBoneInChildrenBFS"/>, but ignores objects for which the predicate returns false, including their
    /// descendants.
    /// </summary>
    internal static Transform? FindBone(this SceneObject unit, string boneName, Predicate<Transform> filter)
    {
        Transform? result = null;
        searchQueue.Enqueue(unit.transform);
        while (result is null && searchQueue.TryDequeue(out Transform? current))
        {
            if (!filter(current))
                continue;
            if (current.name == boneName)
                result = current;
            for (int i = 0; i < current.childCount; i++)
                if (IsPartOf(unit, current.GetChild(i)))
                    searchQueue.Enqueue(current.GetChild(i));
        }
        searchQueue.Clear();
        return result;
    }

    /// <summary>
    /// Returns whether a child still belongs to the object. Destroyed children remain in the hierarchy until the end of the
    /// frame. If the object itself was destroyed, all its children belong to it.
    /// </summary>
    static bool IsPartOf(SceneObject unit, Transform child) => child.Exists() == unit.Exists();

    /// <summary>Returns the first descendant with the given name in depth-first order, or null.</summary>
    public static Transform? FindBoneInChildrenDFS(this SceneObject unit, string boneName)
    {
        Transform parent = unit.transform;
        for (int i = 0; i < parent.childCount; i++)
        {
            Transform child = parent.GetChild(i);
            if (!IsPartOf(unit, child))
                continue;
            if (child.name == boneName)
                return child;
            if (child.sceneObject.FindBoneInChildrenDFS(boneName) is { } match)
                return match;
        }
        return null;
    }

    /// <summary>
    /// Searches the object and its descendants for a component of the given type and returns the first match, or null. If a
    /// name is given, only objects whose names contain it are considered.
    /// </summary>
    [NoVAzaviz]
    public static T? FindInChild<T>(this SceneObject? go, string? name = null)
        where T : class
    {
        if (!go.Exists())
            return null;
        if ((string.IsNullOrEmpty(name) || go.name.Contains(name)) && go.GetComponent<T>() is { } component)
            return component;
        for (int i = 0; i < go.transform.childCount; i++)
            if (go.transform.GetChild(i).sceneObject.FindInChild<T>(name) is { } match)
                return match;
        return null;
    }

    public static void LookAt(this SceneObject obj, Vector3 postion) => obj.transform.LookAt(postion);

    /// <summary>
    /// Sets the scale of a character. If it has a box collider, a marker for UI is added above its head, unless it already has
    /// one.
    /// </summary>
    public static void SetGameObjectScaleAndUIHead(this SceneObject obj, Vector3 scale, float offset)
    {
        Transform root = obj.transform;
        root.localScale = scale;
        if (obj.GetComponent<BoxCollider>() is not { } box)
            return;
        // Ignore the marker of a rider, which belongs to the rider.
        bool isCharacter = obj.GetComponent<Animator>() is not null;
        if (
            obj.FindBone(HeadMarker, child => child == root || !isCharacter || child.GetComponent<Animator>() is null) is not null
        )
            return;
        Transform head = new SceneObject(HeadMarker).transform;
        head.SetParent(root, worldPositionStays: false);
        float size = root.lossyScale.y;
        // The marker of a growing character is placed in local space, so that it moves up with the character.
        if (MathF.Abs(size) < GrowingScaleLimit)
            head.localPosition = new(0f, box.size.y + offset, 0f);
        else
            head.position = root.position with { y = root.position.y + box.size.y * size + offset };
    }

    /// <summary>Rotates the object around its local axes by angles in degrees.</summary>
    public static void SetGameObjectRotate(this SceneObject obj, float x, float y, float z) =>
        obj.transform.Rotate(new Vector3(x, y, z));

    public static void SetGameObjectRotation(this SceneObject obj, float x, float y, float z) =>
        obj.transform.localEulerAngles = new(x, y, z);

    public static void SetGameObjectPos(this SceneObject obj, float x, float y, float z) => obj.transform.position = new(x, y, z);

    /// <summary>Lets the object face a direction. The direction (0, 0, 0) is ignored.</summary>
    public static void SetGameObjectDir(this SceneObject obj, float x, float y, float z)
    {
        if ((x, y, z) != (0f, 0f, 0f))
            obj.transform.forward = new(x, y, z);
    }

    public static void SetGameObjectScale(this SceneObject obj, float x, float y, float z) =>
        obj.transform.localScale = new(x, y, z);

    public static void RemoveAllChild(this SceneObject obj)
    {
        for (int i = obj.transform.childCount - 1; i >= 0; i--)
            Engine.Object.Destroy(obj.transform.GetChild(i).sceneObject);
    }

    /// <summary>
    /// Sets the layer of the object and its descendants, including inactive ones. Objects on layer 16 keep their layer.
    /// </summary>
    /// <param name="ignoreTag">The tag of objects that are skipped together with their descendants.</param>
    public static void SetLayerRecursively(this SceneObject obj, int layer, string? ignoreTag)
    {
        if (!string.IsNullOrEmpty(ignoreTag) && obj.CompareTag(ignoreTag))
            return;
        if (obj.layer != FixedLayer)
            obj.layer = layer;
        for (int i = 0; i < obj.transform.childCount; i++)
            obj.transform.GetChild(i).sceneObject.SetLayerRecursively(layer, ignoreTag);
    }

    public static void RemoveFromParent(this SceneObject obj)
    {
        obj.transform.SetParent(null);
        Engine.Object.Destroy(obj);
    }

    /// <summary>Detaches the object from its parent and returns its transform.</summary>
    public static Transform Ratian(this SceneObject obj)
    {
        obj.transform.SetParent(null);
        return obj.transform;
    }

    /// <summary>Does nothing. Canvases only send events to elements that are raycast targets, so no filter is needed.</summary>
    public static void FilterCanvasGraphic(this SceneObject go) { }

    /// <summary>Returns the path from the root object to this object. The suffix "(Clone)" is removed from the names.</summary>
    public static string GetRootPath(this SceneObject go)
    {
        var names = new Stack<string>();
        for (Transform? current = go.transform; current is not null; current = current.parent)
            names.Push(current.name);
        return string.Join('/', names).Replace("(Clone)", "");
    }

    public static void Show(this SceneObject go, bool isShow)
    {
        foreach (Renderer renderer in go.GetComponentsInChildren<Renderer>())
            Show(renderer, isShow);
    }

    /// <summary>
    /// Shows or hides a renderer. If the renderer is drawn by an <see cref="AnimationInstance"/>, that component is changed
    /// instead, because the renderer must stay disabled.
    /// </summary>
    internal static void Show(Renderer renderer, bool isShow)
    {
        if (renderer.sceneObject.GetComponentInParent<AnimationInstance>() is { } instance && instance.Replaces(renderer))
            instance.visible = isShow;
        else
            renderer.enabled = isShow;
    }

    /// <summary>Records the layers of the object and its descendants for <see cref="ResetGameObjectLayer"/>.</summary>
    /// <param name="force">Whether to replace layers that were already recorded.</param>
    public static void RecordGameObjectLayer(this SceneObject baseObj, bool force)
    {
        foreach (Transform child in baseObj.GetComponentsInChildren<Transform>())
            if (force)
                gameObjectToLayer.AddOrUpdate(child, new(child.sceneObject.layer));
            else
                gameObjectToLayer.TryAdd(child, new(child.sceneObject.layer));
    }

    /// <summary>
    /// Restores the recorded layers. Objects that were added since then, such as clothes, get the layer of their parent if they
    /// were on the same layer as their parent.
    /// </summary>
    public static void ResetGameObjectLayer(this SceneObject baseObj)
    {
        Reset(baseObj.transform, -1, -1);

        static void Reset(Transform current, int oldParentLayer, int newParentLayer)
        {
            if (!current.Exists() || !current.sceneObject.activeInHierarchy)
                return;
            int oldLayer = current.sceneObject.layer;
            if (gameObjectToLayer.TryGetValue(current, out var recordedLayer))
                current.sceneObject.layer = recordedLayer.Value;
            else if (oldLayer == oldParentLayer)
                current.sceneObject.layer = newParentLayer;
            for (int i = 0; i < current.childCount; i++)
                Reset(current.GetChild(i), oldLayer, current.sceneObject.layer);
        }
    }

    public static void SetChildrenActive(this SceneObject go, bool active)
    {
        for (int i = 0; i < go.transform.childCount; i++)
            go.transform.GetChild(i).sceneObject.SetActive(active);
    }

    public static void SetShadowCastingMode(this SceneObject go, ShadowCastingMode mode)
    {
        foreach (Renderer renderer in go.GetComponentsInChildren<Renderer>())
            renderer.shadowCastingMode = mode;
    }

    /// <summary>Removes the property overrides of all renderers, so that they use the values of their materials.</summary>
    public static void SetPropertyBlock(this SceneObject go)
    {
        foreach (Renderer renderer in go.GetComponentsInChildren<Renderer>())
            renderer.SetPropertyBlock(null);
    }
}

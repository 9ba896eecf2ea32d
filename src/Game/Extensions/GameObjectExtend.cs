using System.Runtime.CompilerServices;
using Engine;

namespace VoskPallad;

/// <summary>
/// What the game and its scripts ask of scene objects. Where all renderers or layers of an object are meant, those of inactive
/// objects below it are not.
/// </summary>
public static class GameObjectExtend
{
    /// <summary>Objects on this layer stay on it.</summary>
    const int FixedLayer = 16;

    /// <summary>An object of this name marks where things that float over a figure's head are shown.</summary>
    internal const string HeadMarker = "ui_head";

    /// <summary>The scale below which a figure is taken to be on its way to its size.</summary>
    const float SmallestFigure = 0.25f;

    /// <summary>The recorded layers. They go with their objects.</summary>
    static readonly ConditionalWeakTable<Transform, StrongBox<int>> gameObjectToLayer = [];

    /// <summary>Those that a search for a bone has yet to look at.</summary>
    static readonly Queue<Transform> waiting = [];

    /// <inheritdoc cref="FindBoneInChildrenBFS"/>
    public static Transform? GetBoneTransform(this SceneObject unit, string boneName) => unit.FindBoneInChildrenBFS(boneName);

    /// <summary>The object of that name that is the fewest levels below, or the object itself; active or not.</summary>
    public static Transform? FindBoneInChildrenBFS(this SceneObject unit, string boneName) =>
        unit.FindBone(boneName, static _ => true);

    /// <summary>The same, but not among objects that do not count, and what is below them.</summary>
    internal static Transform? FindBone(this SceneObject unit, string boneName, Predicate<Transform> counts)
    {
        Transform? found = null;
        waiting.Enqueue(unit.transform);
        while (found is null && waiting.TryDequeue(out Transform? at))
        {
            if (!counts(at))
                continue;
            if (at.name == boneName)
                found = at;
            for (int i = 0; i < at.childCount; i++)
                if (IsPartOf(unit, at.GetChild(i)))
                    waiting.Enqueue(at.GetChild(i));
        }
        waiting.Clear();
        return found;
    }

    /// <summary>What has just been exchanged still stands there until the frame ends. Of a unit that goes itself, all parts do.</summary>
    static bool IsPartOf(SceneObject unit, Transform part) => part.Exists() == unit.Exists();

    /// <summary>The first object of that name below this one, each child with all below it before the next.</summary>
    public static Transform? FindBoneInChildrenDFS(this SceneObject unit, string boneName)
    {
        Transform above = unit.transform;
        for (int i = 0; i < above.childCount; i++)
        {
            Transform child = above.GetChild(i);
            if (!IsPartOf(unit, child))
                continue;
            if (child.name == boneName)
                return child;
            if (child.sceneObject.FindBoneInChildrenDFS(boneName) is { } found)
                return found;
        }
        return null;
    }

    /// <summary>The first component of the object, or of one below it, whose object has this in its name.</summary>
    [NoVAzaviz]
    public static T? FindInChild<T>(this SceneObject? go, string? name = null)
        where T : class
    {
        if (!go.Exists())
            return null;
        if ((string.IsNullOrEmpty(name) || go.name.Contains(name)) && go.GetComponent<T>() is { } own)
            return own;
        for (int i = 0; i < go.transform.childCount; i++)
            if (go.transform.GetChild(i).sceneObject.FindInChild<T>(name) is { } found)
                return found;
        return null;
    }

    public static void LookAt(this SceneObject obj, Vector3 postion) => obj.transform.LookAt(postion);

    /// <summary>Scales a figure. When it has a box around it, it also gets a marker over its head, once.</summary>
    public static void SetGameObjectScaleAndUIHead(this SceneObject obj, Vector3 scale, float offset)
    {
        Transform figure = obj.transform;
        figure.localScale = scale;
        if (obj.GetComponent<BoxCollider>() is not { } box)
            return;
        // Somebody who rides on the figure has a marker of his own, which goes with him.
        bool isFigure = obj.GetComponent<Animator>() is not null;
        if (obj.FindBone(HeadMarker, at => at == figure || !isFigure || at.GetComponent<Animator>() is null) is not null)
            return;
        Transform head = new SceneObject(HeadMarker).transform;
        head.SetParent(figure, worldPositionStays: false);
        float size = figure.lossyScale.y;
        // One that has only begun to grow takes the marker along: what lies over it now would be far too high then.
        if (MathF.Abs(size) < SmallestFigure)
            head.localPosition = new(0f, box.size.y + offset, 0f);
        else
            head.position = figure.position with { y = figure.position.y + box.size.y * size + offset };
    }

    /// <summary>Turns the object further, by degrees about its own axes.</summary>
    public static void SetGameObjectRotate(this SceneObject obj, float x, float y, float z) =>
        obj.transform.Rotate(new Vector3(x, y, z));

    public static void SetGameObjectRotation(this SceneObject obj, float x, float y, float z) =>
        obj.transform.localEulerAngles = new(x, y, z);

    public static void SetGameObjectPos(this SceneObject obj, float x, float y, float z) => obj.transform.position = new(x, y, z);

    /// <summary>Lets the object look in a direction; (0, 0, 0) is none.</summary>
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

    /// <summary>Puts the object and all below it on a layer.</summary>
    /// <param name="ignoreTag">Objects with this tag are left out, with all below them.</param>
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

    /// <summary>Takes the object away from what it stands below.</summary>
    public static Transform Ratian(this SceneObject obj)
    {
        obj.transform.SetParent(null);
        return obj.transform;
    }

    /// <summary>For scripts that want only those elements to be hit which are meant to be: canvases ask no others anyway.</summary>
    public static void FilterCanvasGraphic(this SceneObject go) { }

    /// <summary>The names from the topmost object down to this one, without what copies have in theirs.</summary>
    public static string GetRootPath(this SceneObject go)
    {
        var names = new Stack<string>();
        for (Transform? at = go.transform; at is not null; at = at.parent)
            names.Push(at.name);
        return string.Join('/', names).Replace("(Clone)", "");
    }

    public static void Show(this SceneObject go, bool isShow)
    {
        foreach (Renderer renderer in go.GetComponentsInChildren<Renderer>())
            Show(renderer, isShow);
    }

    /// <summary>One that is drawn as part of a crowd has to stay off.</summary>
    internal static void Show(Renderer renderer, bool isShow)
    {
        if (renderer.sceneObject.GetComponentInParent<AnimationInstance>() is { } figure && figure.Replaces(renderer))
            figure.visible = isShow;
        else
            renderer.enabled = isShow;
    }

    /// <summary>Notes the layers of the object and all below it for <see cref="ResetGameObjectLayer"/>.</summary>
    /// <param name="force">Also of those that have been noted before.</param>
    public static void RecordGameObjectLayer(this SceneObject baseObj, bool force)
    {
        foreach (Transform at in baseObj.GetComponentsInChildren<Transform>())
            if (force)
                gameObjectToLayer.AddOrUpdate(at, new(at.sceneObject.layer));
            else
                gameObjectToLayer.TryAdd(at, new(at.sceneObject.layer));
    }

    /// <summary>What has come since, such as a coat that was put on, goes back with what it stands below.</summary>
    public static void ResetGameObjectLayer(this SceneObject baseObj)
    {
        Reset(baseObj.transform, -1, -1);

        static void Reset(Transform at, int parentBefore, int parentNow)
        {
            if (!at.Exists() || !at.sceneObject.activeInHierarchy)
                return;
            int before = at.sceneObject.layer;
            if (gameObjectToLayer.TryGetValue(at, out var layer))
                at.sceneObject.layer = layer.Value;
            else if (before == parentBefore)
                at.sceneObject.layer = parentNow;
            for (int i = 0; i < at.childCount; i++)
                Reset(at.GetChild(i), before, at.sceneObject.layer);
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

    /// <summary>Takes away the values with which renderers override those of their materials.</summary>
    public static void SetPropertyBlock(this SceneObject go)
    {
        foreach (Renderer renderer in go.GetComponentsInChildren<Renderer>())
            renderer.SetPropertyBlock(null);
    }
}

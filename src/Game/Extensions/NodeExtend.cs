using Engine;
using Engine.UI;

namespace VoskPallad;

/// <summary>Finds things by names, also those of colours, and by where they are on the screen.</summary>
public static class NodeExtend
{
    /// <summary>Looks for an object below another one, whatever the levels between.</summary>
    /// <param name="id">
    /// Its name, or several with "/" between them: each is looked for below the one before. "." is the object itself.
    /// </param>
    /// <param name="check_visible">Only active objects are found.</param>
    /// <param name="raise_error">The console hears of it when there is none.</param>
    public static Transform? FindChild(Transform? findTrans, string? id, bool check_visible, bool raise_error)
    {
        if (!findTrans.Exists())
        {
            if (raise_error)
                Debug.LogError("FindChild faild. findTrans is null!");
            return null;
        }
        if (string.IsNullOrEmpty(id) || (check_visible && !IsActive(findTrans)))
            return null;
        if (id == ".")
            return findTrans;
        if (!id.Contains('/'))
        {
            Transform? child = FindChildDirect(findTrans, id, check_visible);
            if (child is null && raise_error)
                Debug.Log($"FindChild failed, id:{id},parent={findTrans}");
            return child;
        }
        Transform? at = findTrans;
        foreach (string part in id.Split('/'))
        {
            at = FindChildDirect(at, part, check_visible);
            if (at is not null)
                continue;
            if (raise_error)
                Debug.Log($"FindChild failed, id:{id} ,parent={findTrans.name}");
            return null;
        }
        return at;
    }

    /// <inheritdoc cref="FindChild"/>
    public static Transform? FindChildX(Transform? t, string? id, bool check_visible, bool raise_error) =>
        FindChild(t, id, check_visible, raise_error);

    public static bool IsActive(Transform? t) => t.Exists() && t.sceneObject.activeInHierarchy;

    /// <summary>The object of that name, or at that path, that is the fewest levels below.</summary>
    public static Transform? FindChildDirect(Transform trans, string id, bool check_visible)
    {
        var waiting = new Queue<Transform>([trans]);
        while (waiting.TryDequeue(out Transform? at))
        {
            if (at.Find(id) is { } found && (!check_visible || IsActive(found)))
                return found;
            for (int i = 0; i < at.childCount; i++)
                if (!check_visible || IsActive(at.GetChild(i)))
                    waiting.Enqueue(at.GetChild(i));
        }
        return null;
    }

    /// <summary>The colour that a text such as "#FF8000" or "red" names; white when it names none.</summary>
    /// <param name="color">Only there to be asked.</param>
    public static Color HexColor(this Color color, string color_num)
    {
        Color.TryParse(color_num, out Color named);
        return named;
    }

    /// <summary>The objects of the user interface at a point of the screen, the front one first.</summary>
    /// <param name="len">How many at most; 0 for all.</param>
    public static SceneObject[] GetGraphicRaycaster(this Vector2 v2, int len)
    {
        var hits = new List<Graphic>();
        Canvas.Raycast(v2, hits);
        return [.. hits.Select(hit => hit.sceneObject).Take(len > 0 ? len : hits.Count)];
    }
}

using Engine;
using Engine.UI;

namespace VoskPallad;

/// <summary>Provides methods that find objects by name or by screen position, and that parse colors.</summary>
public static class NodeExtend
{
    /// <summary>Returns a descendant of an object, or null.</summary>
    /// <param name="id">
    /// The name of the descendant, or several names separated by "/". Each name is searched among all descendants of the previous
    /// object. "." returns the object itself.
    /// </param>
    /// <param name="check_visible">Whether to ignore inactive objects.</param>
    /// <param name="raise_error">Whether to log a message if nothing is found.</param>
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
        Transform? current = findTrans;
        foreach (string name in id.Split('/'))
        {
            current = FindChildDirect(current, name, check_visible);
            if (current is not null)
                continue;
            if (raise_error)
                Debug.Log($"FindChild failed, id:{id} ,parent={findTrans.name}");
            return null;
        }
        return current;
    }

    /// <inheritdoc cref="FindChild"/>
    public static Transform? FindChildX(Transform? t, string? id, bool check_visible, bool raise_error) =>
        FindChild(t, id, check_visible, raise_error);

    public static bool IsActive(Transform? t) => t.Exists() && t.sceneObject.activeInHierarchy;

    /// <summary>Returns the descendant with the given name or path on the highest hierarchy level, or null.</summary>
    public static Transform? FindChildDirect(Transform trans, string id, bool check_visible)
    {
        var queue = new Queue<Transform>([trans]);
        while (queue.TryDequeue(out Transform? current))
        {
            if (current.Find(id) is { } match && (!check_visible || IsActive(match)))
                return match;
            for (int i = 0; i < current.childCount; i++)
                if (!check_visible || IsActive(current.GetChild(i)))
                    queue.Enqueue(current.GetChild(i));
        }
        return null;
    }

    /// <summary>Returns the color for a text such as "#FF8000" or "red", or white if the text is invalid.</summary>
    /// <param name="color">Not used. The method can be called on any color.</param>
    public static Color HexColor(this Color color, string color_num)
    {
        Color.TryParse(color_num, out Color result);
        return result;
    }

    /// <summary>Returns the UI objects at a screen position, starting with the topmost.</summary>
    /// <param name="len">The maximum number of objects, or 0 for all.</param>
    public static SceneObject[] GetGraphicRaycaster(this Vector2 v2, int len)
    {
        var hits = new List<Graphic>();
        Canvas.Raycast(v2, hits);
        return [.. hits.Select(hit => hit.sceneObject).Take(len > 0 ? len : hits.Count)];
    }
}

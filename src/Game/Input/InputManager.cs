using Engine;
using Engine.Events;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Reports touches, mouse buttons, keys and the mouse wheel to scripts. Each listener has an ID that the script chooses. All
/// listeners of an event type share the callback that was registered last, which receives the ID. While two or more fingers
/// touch the screen, touches are reported instead of mouse buttons.
/// </summary>
[ScriptApi]
public static partial class InputManager
{
    // The collections are replaced instead of modified, because a hot fix may add and remove listeners during enumeration.
    static int[] TouchList = [];
    static int[] MouseScrollList = [];
    static OrderedDictionary<int, ButtonTracker> keyDic = [];
    static OrderedDictionary<int, ButtonTracker> mouseDic = [];
    static Action<int, Touch[]>? TouchCallback;
    static Action<int, float>? MouseScrollCallback;
    static Action<int, int, int, int>? KeyCallback;
    static Action<int, int, RaycastResult[], Vector3, Vector3, Transform?, int>? MouseCallback;

    public static void AddTouchListener(int funcid, Action<int, Touch[]> func)
    {
        if (HotFix.Replaces(506, funcid, func))
            return;
        if (!TouchList.Contains(funcid))
            TouchList = [.. TouchList, funcid];
        TouchCallback = func;
    }

    public static void RemoveTouchListener(int funcid)
    {
        if (HotFix.Replaces(507, funcid))
            return;
        TouchList = Array.FindAll(TouchList, id => id != funcid);
    }

    /// <summary>
    /// Adds a listener for the mouse wheel. The function receives the ID and the number of notches in each frame in which the
    /// wheel is turned.
    /// </summary>
    public static void AddMouseScrollListener(int funcid, Action<int, float> func)
    {
        if (HotFix.Replaces(508, funcid, func))
            return;
        if (!MouseScrollList.Contains(funcid))
            MouseScrollList = [.. MouseScrollList, funcid];
        MouseScrollCallback = func;
    }

    public static void RemoveMouseScrollListener(int funcid)
    {
        if (HotFix.Replaces(509, funcid))
            return;
        MouseScrollList = Array.FindAll(MouseScrollList, id => id != funcid);
    }

    /// <summary>
    /// Adds a listener for a key. The function receives the ID, the key, its phase as a <see cref="TouchPhase"/> value, and the
    /// number of watched keys that are held.
    /// </summary>
    public static void AddKeyListener(int funcid, int key, Action<int, int, int, int> func)
    {
        if (HotFix.Replaces(510, funcid, key, func))
            return;
        SetListener(ref keyDic, funcid, key, isKey: true);
        KeyCallback = func;
    }

    public static void RemoveKeyListener(int funcid)
    {
        if (HotFix.Replaces(511, funcid))
            return;
        keyDic = new(keyDic.Where(listener => listener.Key != funcid));
    }

    /// <summary>
    /// Adds a listener for a mouse button. The function receives the ID, the button, the UI elements under the pointer, the
    /// screen position, the point and the object in the world at this position, and the phase as a <see cref="TouchPhase"/>
    /// value.
    /// </summary>
    public static void AddMouseListener(
        int funcid,
        int key,
        Action<int, int, RaycastResult[], Vector3, Vector3, Transform?, int> func
    )
    {
        if (HotFix.Replaces(512, funcid, key, func))
            return;
        SetListener(ref mouseDic, funcid, key, isKey: false);
        MouseCallback = func;
    }

    public static void RemoveMouseListener(int funcid)
    {
        if (HotFix.Replaces(513, funcid))
            return;
        mouseDic = new(mouseDic.Where(listener => listener.Key != funcid));
    }

    /// <summary>Does nothing. Existing scripts call this method.</summary>
    public static void SetCheckTopUI(bool isCheck)
    {
        if (HotFix.Replaces(525, isCheck))
            return;
    }

    /// <summary>Returns the UI elements at a screen position, starting with the topmost.</summary>
    public static RaycastResult[] IsPointerOverGameObject(Vector2 screenPosition) =>
        HotFix.Replaces(523, out RaycastResult[] result, screenPosition)
            ? result
            : EventSystem.current.RaycastAll(screenPosition);

    /// <summary>
    /// Returns the nearest object on a layer at a screen position, or null if there is none within the maximum distance.
    /// </summary>
    public static SceneObject? GetRayHitGameObjectArr(Vector2 screenPosition, string layerName, float maxDistance)
    {
        if (HotFix.Replaces(524, out SceneObject? result, screenPosition, layerName, maxDistance))
            return result;
        if (Camera.main is not { } camera)
            return null;
        Ray ray = camera.ScreenPointToRay(screenPosition);
        return Physics.Raycast(ray, out RaycastHit hit, maxDistance, LayerMask.GetMask(layerName))
            ? hit.transform?.sceneObject
            : null;
    }

    static void SetListener(ref OrderedDictionary<int, ButtonTracker> listeners, int id, int button, bool isKey)
    {
        if (!listeners.TryGetValue(id, out ButtonTracker? tracker) || tracker.Button != button)
            listeners = new(listeners) { [id] = new(button, isKey) };
    }
}

using Engine;
using Engine.Events;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Hands fingers, mouse buttons, keys and the wheel to scripts. They listen under numbers of their own, with one function for each kind.
/// A frame with two fingers or more goes to those who listen to touches, any other one to those who listen to mouse buttons.
/// </summary>
[ScriptApi]
public static partial class InputManager
{
    // Each change makes a new collection: a script that replaces a step of the polling may add and remove listeners in it.
    static int[] TouchList = [];
    static int[] MouseScrollList = [];
    static OrderedDictionary<int, ButtonWatch> keyDic = [];
    static OrderedDictionary<int, ButtonWatch> mouseDic = [];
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

    /// <summary>The function gets the notches of the wheel in each frame in which it turns.</summary>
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

    /// <summary>The function gets the key, what it does, as the numbers of <see cref="TouchPhase"/>, and how many of the keys are held.</summary>
    public static void AddKeyListener(int funcid, int key, Action<int, int, int, int> func)
    {
        if (HotFix.Replaces(510, funcid, key, func))
            return;
        Watch(ref keyDic, funcid, key, isKey: true);
        KeyCallback = func;
    }

    public static void RemoveKeyListener(int funcid)
    {
        if (HotFix.Replaces(511, funcid))
            return;
        keyDic = new(keyDic.Where(listener => listener.Key != funcid));
    }

    /// <summary>
    /// The function gets the button, the elements of the UI under the pointer, the pointer's place on the screen, the point and the
    /// object of the world there, and what the button does.
    /// </summary>
    public static void AddMouseListener(
        int funcid,
        int key,
        Action<int, int, RaycastResult[], Vector3, Vector3, Transform?, int> func
    )
    {
        if (HotFix.Replaces(512, funcid, key, func))
            return;
        Watch(ref mouseDic, funcid, key, isKey: false);
        MouseCallback = func;
    }

    public static void RemoveMouseListener(int funcid)
    {
        if (HotFix.Replaces(513, funcid))
            return;
        mouseDic = new(mouseDic.Where(listener => listener.Key != funcid));
    }

    /// <summary>For scripts; nothing goes by it.</summary>
    public static void SetCheckTopUI(bool isCheck)
    {
        if (HotFix.Replaces(525, isCheck))
            return;
    }

    /// <summary>The elements of the UI at a point of the screen, the front one first.</summary>
    public static RaycastResult[] IsPointerOverGameObject(Vector2 screenPosition) =>
        HotFix.Replaces(523, out RaycastResult[] result, screenPosition)
            ? result
            : EventSystem.current.RaycastAll(screenPosition);

    /// <summary>The object of a layer that is seen at a point of the screen, up to a distance.</summary>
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

    static void Watch(ref OrderedDictionary<int, ButtonWatch> listeners, int id, int button, bool isKey)
    {
        if (!listeners.TryGetValue(id, out ButtonWatch? watch) || watch.Button != button)
            listeners = new(listeners) { [id] = new(button, isKey) };
    }
}

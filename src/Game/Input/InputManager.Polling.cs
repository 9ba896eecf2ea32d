using Engine;
using Engine.Events;
using ScriptHost;

namespace VoskEngine;

// The polling in each frame. All events are collected first and then reported in the order in which they were added.
public static partial class InputManager
{
    static readonly Queue<Action> callbackQueue = new();

    /// <summary>
    /// The UI elements and the object in the world under the pointer in this frame, or null if they were not determined yet.
    /// </summary>
    static (RaycastResult[] Elements, RaycastHit Hit)? pointerTargets;

    /// <summary>Calls the listeners of all input events since the last frame. Must be called once per frame.</summary>
    public static void CheckKey()
    {
        if (HotFix.Replaces(514))
            return;
        if (IsMultiTouch())
            CheckMultiTouch();
        else
            CheckSignleTouch();
        CheckKeys();
        if (Input.mouseScrollDelta.y is not 0f and var notches)
            foreach (int id in MouseScrollList)
                AddMouseScrollCallBackQueue(id, notches);
        while (callbackQueue.TryDequeue(out Action? callback))
            callback();
    }

    static bool IsMultiTouch()
    {
        if (HotFix.Replaces(515, out bool result))
            return result;
        int count = 0;
        for (int i = 0; i < Input.touchCount; i++)
            if (Input.GetTouch(i).phase < TouchPhase.Ended)
                count++;
        return count > 1;
    }

    static void CheckMultiTouch()
    {
        if (HotFix.Replaces(516))
            return;
        foreach (int id in TouchList)
            AddTouchCallBackQueue(id, Input.touches);
    }

    static void CheckSignleTouch()
    {
        if (HotFix.Replaces(517))
            return;
        pointerTargets = null;
        foreach (var (id, tracker) in mouseDic)
            if (tracker.GetPhase() is { } phase)
                OnMouseClick(id, tracker.Button, phase);
    }

    static void CheckKeys()
    {
        int? pressedCount = null;
        foreach (var (id, tracker) in keyDic)
            if (tracker.GetPhase() is { } phase)
                AddKeyCallBackQueue(id, tracker.Button, (int)phase, pressedCount ??= CountPressedKeys());
    }

    static int CountPressedKeys() =>
        keyDic.Values.Select(static tracker => tracker.Button).Distinct().Count(static key => Input.GetKey((KeyCode)key));

    static void OnMouseClick(int tk, int tv, TouchPhase phase)
    {
        if (HotFix.Replaces(522, tk, tv, phase))
            return;
        Vector3 position = Input.mousePosition;
        var (elements, hit) = pointerTargets ??= FindTargets(position);
        // If a press closes a panel, the press and the following release still belong to the panel, not to the world behind it.
        if (elements.Length == 0 && EventSystem.FindPress(tv, new(position.x, position.y)) is { } receiver)
            elements = [receiver];
        AddMouseCallBackQueue(tk, tv, elements, position, hit.point, hit.transform, phase);
    }

    static (RaycastResult[] Elements, RaycastHit Hit) FindTargets(Vector3 position)
    {
        RaycastResult[] elements = IsPointerOverGameObject(new(position.x, position.y));
        RaycastHit hit = default;
        if (Camera.main is { } camera)
            Physics.Raycast(camera.ScreenPointToRay(position), out hit);
        return (elements, hit);
    }

    // The callback is read when the event is reported, so a replaced callback is called.

    static void AddKeyCallBackQueue(int tk, int tv, int type, int multi)
    {
        if (HotFix.Replaces(518, tk, tv, type, multi))
            return;
        callbackQueue.Enqueue(() => KeyCallback?.Invoke(tk, tv, type, multi));
    }

    static void AddMouseScrollCallBackQueue(int k, float v)
    {
        if (HotFix.Replaces(519, k, v))
            return;
        callbackQueue.Enqueue(() => MouseScrollCallback?.Invoke(k, v));
    }

    static void AddMouseCallBackQueue(
        int tk,
        int tv,
        RaycastResult[] uilst,
        Vector3 mousePosition,
        Vector3 point,
        Transform? target,
        TouchPhase phase
    )
    {
        if (HotFix.Replaces(520, tk, tv, uilst, mousePosition, point, target, phase))
            return;
        callbackQueue.Enqueue(() => MouseCallback?.Invoke(tk, tv, uilst, mousePosition, point, target, (int)phase));
    }

    static void AddTouchCallBackQueue(int a, Touch[] touchs)
    {
        if (HotFix.Replaces(521, a, touchs))
            return;
        callbackQueue.Enqueue(() => TouchCallback?.Invoke(a, touchs));
    }
}

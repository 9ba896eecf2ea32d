using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// The fingers on the touch screen, each with one touch per frame. If a finger touches the screen and lifts in the same frame,
/// the touch ends in the next frame. Scripts therefore see every touch begin and end.
/// </summary>
sealed class Fingers
{
    struct Finger
    {
        public long DeviceId;
        public Touch Touch;
        public TouchPhase? EndPhase;
    }

    readonly List<Finger> fingers = [];

    public int Count => fingers.Count;

    public Touch this[int index] => fingers[index].Touch;

    public void BeginFrame()
    {
        fingers.RemoveAll(finger => finger.Touch.phase >= TouchPhase.Ended);
        foreach (ref Finger finger in CollectionsMarshal.AsSpan(fingers))
        {
            finger.Touch.phase = finger.EndPhase ?? TouchPhase.Stationary;
            finger.Touch.deltaPosition = default;
        }
    }

    /// <summary>
    /// Starts a touch. The device may immediately reuse the ID of a lifted finger, so the touch gets its own ID.
    /// </summary>
    public void Down(long deviceId, Vector2 position)
    {
        Up(deviceId, TouchPhase.Canceled);
        fingers.Add(
            new()
            {
                DeviceId = deviceId,
                Touch = new() { fingerId = FindFreeId(), position = position },
            }
        );
    }

    public void Move(long deviceId, Vector2 position)
    {
        int index = IndexOf(deviceId);
        if (index < 0)
            return;
        ref Touch touch = ref CollectionsMarshal.AsSpan(fingers)[index].Touch;
        touch.deltaPosition += position - touch.position;
        touch.position = position;
        if (touch.phase == TouchPhase.Stationary)
            touch.phase = TouchPhase.Moved;
    }

    public void Up(long deviceId, TouchPhase phase = TouchPhase.Ended)
    {
        int index = IndexOf(deviceId);
        if (index >= 0)
            EndTouch(ref CollectionsMarshal.AsSpan(fingers)[index], phase);
    }

    public void CancelAll()
    {
        foreach (ref Finger finger in CollectionsMarshal.AsSpan(fingers))
            if (finger.EndPhase is null)
                EndTouch(ref finger, TouchPhase.Canceled);
    }

    static void EndTouch(ref Finger finger, TouchPhase phase)
    {
        finger.EndPhase = phase;
        if (finger.Touch.phase != TouchPhase.Began)
            finger.Touch.phase = phase;
    }

    int IndexOf(long deviceId)
    {
        for (int i = 0; i < fingers.Count; i++)
        {
            if (fingers[i].DeviceId == deviceId && fingers[i].EndPhase is null)
                return i;
        }
        return -1;
    }

    int FindFreeId()
    {
        int id = 0;
        while (fingers.Exists(finger => finger.Touch.fingerId == id))
            id++;
        return id;
    }
}

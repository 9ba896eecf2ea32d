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
        public long Device;
        public Touch Touch;
        public TouchPhase? EndsAs;
    }

    readonly List<Finger> fingers = [];

    public int Count => fingers.Count;

    public Touch this[int index] => fingers[index].Touch;

    public void BeginFrame()
    {
        fingers.RemoveAll(finger => finger.Touch.phase >= TouchPhase.Ended);
        foreach (ref Finger finger in CollectionsMarshal.AsSpan(fingers))
        {
            finger.Touch.phase = finger.EndsAs ?? TouchPhase.Stationary;
            finger.Touch.deltaPosition = default;
        }
    }

    /// <summary>
    /// Starts a touch. The device may immediately reuse the ID of a lifted finger, so the touch gets its own ID.
    /// </summary>
    public void Down(long device, Vector2 position)
    {
        Up(device, TouchPhase.Canceled);
        fingers.Add(
            new()
            {
                Device = device,
                Touch = new() { fingerId = FreeId(), position = position },
            }
        );
    }

    public void Move(long device, Vector2 position)
    {
        int index = Find(device);
        if (index < 0)
            return;
        ref Touch touch = ref CollectionsMarshal.AsSpan(fingers)[index].Touch;
        touch.deltaPosition += position - touch.position;
        touch.position = position;
        if (touch.phase == TouchPhase.Stationary)
            touch.phase = TouchPhase.Moved;
    }

    public void Up(long device, TouchPhase phase = TouchPhase.Ended)
    {
        int index = Find(device);
        if (index >= 0)
            End(ref CollectionsMarshal.AsSpan(fingers)[index], phase);
    }

    public void CancelAll()
    {
        foreach (ref Finger finger in CollectionsMarshal.AsSpan(fingers))
            if (finger.EndsAs is null)
                End(ref finger, TouchPhase.Canceled);
    }

    static void End(ref Finger finger, TouchPhase phase)
    {
        finger.EndsAs = phase;
        if (finger.Touch.phase != TouchPhase.Began)
            finger.Touch.phase = phase;
    }

    int Find(long device)
    {
        for (int i = 0; i < fingers.Count; i++)
        {
            if (fingers[i].Device == device && fingers[i].EndsAs is null)
                return i;
        }
        return -1;
    }

    int FreeId()
    {
        int id = 0;
        while (fingers.Exists(finger => finger.Touch.fingerId == id))
            id++;
        return id;
    }
}

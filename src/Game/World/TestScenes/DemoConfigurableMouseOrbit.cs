using Engine;
using Engine.Events;

namespace HalvornComponent.Rumtime;

/// <summary>Rotates around a target with the mouse, and zooms with the mouse wheel or two fingers. Intended for tests.</summary>
public sealed class DemoConfigurableMouseOrbit : Component
{
    public Transform? target;
    public float distance = 3f;
    public float zoomSpeed = 1f;
    public float distanceMin = 0.2f;
    public float distanceMax = 10f;
    public float xSpeed = 250f;
    public float ySpeed = 120f;
    public float yMinLimit;
    public float yMaxLimit = 90f;
    public float x;
    public float y;

    /// <summary>Whether to rotate around the center of the target's bounds instead of its origin.</summary>
    public bool centerToAABB = true;
    public bool ScrollZoom = true;
    public MouseButton mouseButton = MouseButton.Left;

    /// <summary>Whether the pointer is locked during the rotation.</summary>
    public bool lockCursor = true;

    public bool CursorLocked
    {
        get => Cursor.locked;
        set => Cursor.locked = value;
    }

    public override void Start()
    {
        if (!target.Exists())
            return;
        (y, x) = (transform.eulerAngles.x, transform.eulerAngles.y);
        if (GetComponent<Rigidbody>() is { } body)
            body.freezeRotation = true;
    }

    public override void Update()
    {
        if (!target.Exists())
            return;
        Rotate();
        if (ScrollZoom)
            Zoom();
        y = ClampAngle(y, yMinLimit, yMaxLimit);
        var rotation = Quaternion.Euler(y, x, 0f);
        Vector3 center =
            centerToAABB && target.GetComponent<Renderer>() is { } renderer ? renderer.bounds.center : target.position;
        transform.SetPositionAndRotation(center + rotation * new Vector3(0f, 0f, -distance), rotation);
    }

    /// <summary>Releases the pointer if it is locked.</summary>
    public override void OnDisable()
    {
        if (lockCursor && CursorLocked)
            CursorLocked = false;
    }

    /// <summary>Returns whether the mouse is holding a UI control.</summary>
    public bool isMouseOverGUI() => EventSystem.isControlHeld;

    void Rotate()
    {
        bool isRotating = mouseButton == MouseButton.None || Input.GetMouseButton((int)mouseButton) && !isMouseOverGUI();
        if (lockCursor && CursorLocked != isRotating)
            CursorLocked = isRotating;
        if (!isRotating)
            return;
        x += Input.GetAxis("Mouse X") * xSpeed * 0.02f;
        y -= Input.GetAxis("Mouse Y") * ySpeed * 0.02f;
    }

    void Zoom()
    {
        if (Input.GetAxis("Mouse ScrollWheel") is not 0f and var notches)
            distance = Math.Clamp(distance * (1f - notches * zoomSpeed), distanceMin, distanceMax);
        // Without a touch screen, the mouse wheel simulates two fingers.
        if (Input.touchCount != 2 || !Input.touchSupported)
            return;
        var (a, b) = (Input.GetTouch(0), Input.GetTouch(1));
        float previousDistance = (a.position - a.deltaPosition - (b.position - b.deltaPosition)).magnitude;
        float currentDistance = (a.position - b.position).magnitude;
        distance = Math.Clamp(
            distance * ((previousDistance - currentDistance) * zoomSpeed * 0.1f + 1f),
            distanceMin,
            distanceMax
        );
    }

    static float ClampAngle(float angle, float min, float max)
    {
        if (angle < -360f)
            angle += 360f;
        if (angle > 360f)
            angle -= 360f;
        return Math.Clamp(angle, min, max);
    }
}

/// <summary>The mouse button that must be held to rotate.</summary>
public enum MouseButton
{
    None = -1,
    Left = 0,
    Right = 1,
    Middle = 2,
}

using Engine;

/// <summary>Follows a target at a distance that the mouse wheel changes. Intended for tests.</summary>
[UpdateOrder(UpdateOrderAttribute.CameraRigs)]
public sealed class CameraFollow : Component
{
    public SceneObject? target;
    public float camera_euler_x = 45f;
    public float camera_euler_y;
    public float camera_euler_z;
    public float camera_dist = 30f;

    /// <summary>
    /// The number of degrees by which a pressed key changes an angle field in each frame. The camera uses the angle fields only
    /// when the component starts.
    /// </summary>
    public float step = 0.1f;

    public override void Start() => transform.eulerAngles = new(camera_euler_x, camera_euler_y, camera_euler_z);

    public override void Update() => HandleInput();

    public override void LateUpdate()
    {
        if (target.Exists())
            transform.position = target.transform.position - transform.forward * camera_dist;
    }

    public void HandleInput()
    {
        camera_dist *= 1f + Input.GetAxis("Mouse ScrollWheel");
        camera_euler_x += step * GetKeyDirection(KeyCode.T, KeyCode.Y);
        camera_euler_y += step * GetKeyDirection(KeyCode.G, KeyCode.H);
        camera_euler_z += step * GetKeyDirection(KeyCode.B, KeyCode.N);
    }

    static int GetKeyDirection(KeyCode increaseKey, KeyCode decreaseKey) =>
        (Input.GetKey(increaseKey) ? 1 : 0) - (Input.GetKey(decreaseKey) ? 1 : 0);
}

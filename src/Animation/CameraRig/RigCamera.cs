namespace Engine.CameraRig;

/// <summary>
/// A virtual camera. It renders nothing itself: the <see cref="RigBrain"/> of a real camera takes over the view of the rig
/// camera with the highest priority. While its view is visible, a rig camera looks at <see cref="lookAt"/>, and a rig camera
/// with a <see cref="RigBody"/> follows <see cref="follow"/>.
/// </summary>
[ScriptApi]
public sealed class RigCamera : Component
{
    /// <summary>The enabled rig cameras. Among equal priorities, the last one in the list has precedence.</summary>
    static readonly List<RigCamera> enabledCameras = [];

    public Transform? follow;
    public Transform? lookAt;
    public RigLens lens = RigLens.Default;

    /// <summary>
    /// Gets or sets the priority. Among equal priorities, the rig camera that was enabled last or whose priority was changed
    /// last has precedence.
    /// </summary>
    [Stored]
    public int priority
    {
        get;
        set
        {
            if (field == value)
                return;
            field = value;
            if (!enabledCameras.Remove(this))
                return;
            enabledCameras.Add(this);
            LastChangeFrame = Time.frameCount;
        }
    }

    /// <summary>Gets the number of the last frame in which the camera with the highest priority may have changed.</summary>
    internal static int LastChangeFrame { get; private set; }

    internal static RigCamera? HighestPriority
    {
        get
        {
            RigCamera? result = null;
            foreach (RigCamera camera in enabledCameras)
                if (camera.Exists() && (result is null || camera.priority >= result.priority))
                    result = camera;
            return result;
        }
    }

    public override void OnEnable()
    {
        enabledCameras.Add(this);
        LastChangeFrame = Time.frameCount;
    }

    public override void OnDisable()
    {
        enabledCameras.Remove(this);
        LastChangeFrame = Time.frameCount;
    }

    /// <summary>Moves and rotates the rig camera according to its targets, and returns its view.</summary>
    internal RigState UpdateView()
    {
        if (follow.Exists() && GetComponent<RigBody>() is { } body)
            transform.position = body.GetPosition(follow);
        if (lookAt.Exists() && lookAt.position != transform.position)
            transform.LookAt(lookAt.position);
        return new(transform.position, transform.rotation, lens);
    }
}

/// <summary>Keeps a rig camera at an offset from the object that it follows.</summary>
[ScriptApi]
public sealed class RigBody : Component
{
    public RigBindingMode bindingMode;

    /// <summary>
    /// The offset from the followed object to the camera. <see cref="bindingMode"/> specifies whether it rotates with the
    /// object.
    /// </summary>
    public Vector3 followOffset = new(0f, 0f, -10f);

    internal Vector3 GetPosition(Transform target) =>
        target.position + (bindingMode == RigBindingMode.WorldSpace ? followOffset : target.rotation * followOffset);
}

/// <summary>Specifies whether the offset of a rig camera rotates with the followed object.</summary>
[ScriptApi]
public enum RigBindingMode
{
    LockToTarget,
    WorldSpace,
}

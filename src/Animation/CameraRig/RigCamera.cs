namespace Engine.CameraRig;

/// <summary>
/// A place from which the scene can be seen. It draws nothing: the <see cref="RigBrain"/> of a real camera takes on the view of the
/// one with the highest priority. What it is to look at and, if it has a <see cref="RigBody"/>, to follow, it does while it is
/// seen; when that ends it stays as it is.
/// </summary>
[ScriptApi]
public sealed class RigCamera : Component
{
    /// <summary>Those that are enabled. Of equal priorities the later one is seen.</summary>
    static readonly List<RigCamera> running = [];

    public Transform? follow;
    public Transform? lookAt;
    public RigLens lens = RigLens.Default;

    /// <summary>Of equal priorities the one counts that was set or enabled last.</summary>
    [Stored]
    public int priority
    {
        get;
        set
        {
            if (field == value)
                return;
            field = value;
            if (!running.Remove(this))
                return;
            running.Add(this);
            LastChange = Time.frameCount;
        }
    }

    /// <summary>The frame in which another camera may have become the first.</summary>
    internal static int LastChange { get; private set; }

    internal static RigCamera? First
    {
        get
        {
            RigCamera? first = null;
            foreach (RigCamera camera in running)
                if (camera.Exists() && (first is null || camera.priority >= first.priority))
                    first = camera;
            return first;
        }
    }

    public override void OnEnable()
    {
        running.Add(this);
        LastChange = Time.frameCount;
    }

    public override void OnDisable()
    {
        running.Remove(this);
        LastChange = Time.frameCount;
    }

    /// <summary>Follows, looks, and tells what is to be seen.</summary>
    internal RigState Look()
    {
        if (follow.Exists() && GetComponent<RigBody>() is { } body)
            transform.position = body.PlaceAt(follow);
        if (lookAt.Exists() && lookAt.position != transform.position)
            transform.LookAt(lookAt.position);
        return new(transform.position, transform.rotation, lens);
    }
}

/// <summary>Keeps a rig camera at a distance from what it follows.</summary>
[ScriptApi]
public sealed class RigBody : Component
{
    public RigBindingMode bindingMode;

    /// <summary>From what is followed to the camera.</summary>
    public Vector3 followOffset = new(0f, 0f, -10f);

    internal Vector3 PlaceAt(Transform followed) =>
        followed.position + (bindingMode == RigBindingMode.WorldSpace ? followOffset : followed.rotation * followOffset);
}

/// <summary>Whether the offset of a rig camera turns with what it follows.</summary>
[ScriptApi]
public enum RigBindingMode
{
    LockToTarget,
    WorldSpace,
}

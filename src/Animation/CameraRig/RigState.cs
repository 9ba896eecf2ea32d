using Engine.Tweens;

namespace Engine.CameraRig;

/// <summary>The lens settings of a rig camera. The field of view is vertical and in degrees.</summary>
[ScriptApi]
[Stored]
public record struct RigLens(float fieldOfView, float nearClipPlane, float farClipPlane)
{
    public float fieldOfView = fieldOfView;
    public float nearClipPlane = nearClipPlane;
    public float farClipPlane = farClipPlane;

    public static RigLens Default => new(60f, 0.3f, 1000f);

    public static RigLens Of(Camera camera) => new(camera.fieldOfView, camera.nearClipPlane, camera.farClipPlane);
}

/// <summary>The view of a camera: its position, rotation and lens.</summary>
[ScriptApi]
public record struct RigState(Vector3 position, Quaternion rotation, RigLens lens)
{
    public Vector3 position = position;
    public Quaternion rotation = rotation;
    public RigLens lens = lens;

    public static RigState Of(Camera camera) => new(camera.transform.position, camera.transform.rotation, RigLens.Of(camera));

    /// <summary>Interpolates between two views. If the horizon is level in both views, it is also level in the result.</summary>
    public static RigState Blend(in RigState a, in RigState b, float weight) =>
        weight <= 0f ? a
        : weight >= 1f ? b
        : new(
            Vector3.Lerp(a.position, b.position, weight),
            new LevelRotation(a.rotation, b.rotation.eulerAngles).Evaluate(weight),
            new(
                Mathf.Lerp(a.lens.fieldOfView, b.lens.fieldOfView, weight),
                Mathf.Lerp(a.lens.nearClipPlane, b.lens.nearClipPlane, weight),
                Mathf.Lerp(a.lens.farClipPlane, b.lens.farClipPlane, weight)
            )
        );
}

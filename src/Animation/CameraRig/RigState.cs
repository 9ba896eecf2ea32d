using Engine.Tweens;

namespace Engine.CameraRig;

/// <summary>The settings of a camera that a rig camera brings along.</summary>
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

/// <summary>What a camera should show: where it stands, how it is turned and what lens it has.</summary>
[ScriptApi]
public record struct RigState(Vector3 position, Quaternion rotation, RigLens lens)
{
    public Vector3 position = position;
    public Quaternion rotation = rotation;
    public RigLens lens = lens;

    public static RigState Of(Camera camera) => new(camera.transform.position, camera.transform.rotation, RigLens.Of(camera));

    /// <summary>The state on the way from one to another. A level camera stays level.</summary>
    public static RigState Blend(in RigState a, in RigState b, float share) =>
        share <= 0f ? a
        : share >= 1f ? b
        : new(
            Vector3.Lerp(a.position, b.position, share),
            new LevelTurn(a.rotation, b.rotation.eulerAngles).At(share),
            new(
                Mathf.Lerp(a.lens.fieldOfView, b.lens.fieldOfView, share),
                Mathf.Lerp(a.lens.nearClipPlane, b.lens.nearClipPlane, share),
                Mathf.Lerp(a.lens.farClipPlane, b.lens.farClipPlane, share)
            )
        );
}

using System.Runtime.InteropServices;

namespace Engine.CameraRig;

/// <summary>Whether a brain moves its camera by itself.</summary>
[ScriptApi]
public enum RigUpdateMode
{
    /// <summary>In every frame.</summary>
    Smart,

    /// <summary>Somebody calls <see cref="RigBrain.Step"/> and uses what it returns.</summary>
    Manual,
}

/// <summary>
/// Lets a real camera see what the first of the rig cameras sees, and blends when that becomes another one. Every blend begins with
/// the picture that is seen, also in the middle of the one before, which goes on underneath until it is out of sight.
/// </summary>
[ScriptApi]
[UpdateOrder(UpdateOrderAttribute.CameraRigs)]
public sealed class RigBrain : Component
{
    public RigUpdateMode updateMode;

    /// <summary>Goes by the clock, whatever the game's time does.</summary>
    public bool ignoreTimeScale;

    public RigBlend defaultBlend = new();
    public RigBlendSettings? customBlends;

    /// <summary>What is seen now, and above it what is blended in, each over all below it.</summary>
    readonly List<View> views = [];
    int startFrame;

    /// <summary>The frame in which it has moved on last.</summary>
    public int lastFrame { get; private set; }

    /// <summary>The rig camera that is seen, or is about to be.</summary>
    public RigCamera? liveCamera => views.Count > 0 && views[^1].Camera is { } camera && camera.Exists() ? camera : null;

    public bool isBlending => views.Count > 1;

    /// <summary>The seconds that the present blend takes altogether; 0 without one.</summary>
    public float blendDuration => isBlending ? views[^1].Blend.Duration : 0f;

    public override void OnDisable() => views.Clear();

    public override void LateUpdate()
    {
        if (updateMode == RigUpdateMode.Manual || RigCamera.First is null || GetComponent<Camera>() is not { } camera)
            return;
        RigState state = Step();
        camera.transform.SetPositionAndRotation(state.position, state.rotation);
        (camera.fieldOfView, camera.nearClipPlane, camera.farClipPlane) = state.lens;
    }

    /// <summary>Begins anew from what is seen, when somebody else has had the camera meanwhile.</summary>
    public void StartFrom(RigState seen)
    {
        startFrame = Time.frameCount;
        views.Clear();
        views.Add(new(null, new(RigBlendStyle.Cut, 0f)) { State = seen });
    }

    /// <summary>
    /// Moves on by this frame, faster or slower if so wished, and tells what is to be seen; the camera stays as it is. Without rig
    /// cameras that is what it showed when this began. Time passes once a frame, however often this is called.
    /// </summary>
    public RigState Step(float speed = 1f)
    {
        if (views.Count == 0)
            StartFrom(Seen());
        float delta =
            lastFrame == Time.frameCount ? 0f
            : ignoreTimeScale ? Time.unscaledDeltaTime
            : Time.deltaTime;
        lastFrame = Time.frameCount;
        delta *= speed > 0f ? speed : 0f;
        foreach (ref View view in CollectionsMarshal.AsSpan(views))
            view.Elapsed += delta;
        if (RigCamera.First is { } first && first != liveCamera)
        {
            // What was asked for after the last frame has been on its way since then.
            bool isNew = Math.Max(RigCamera.LastChange, startFrame) == Time.frameCount;
            views.Add(new(first, BlendTo(first)) { Elapsed = isNew ? 0f : delta });
        }

        int hidden = views.FindLastIndex(view => view.Elapsed >= view.Blend.Duration);
        if (hidden > 0)
            views.RemoveRange(0, hidden);
        RigState seen = default;
        foreach (ref View view in CollectionsMarshal.AsSpan(views))
        {
            if (view.Camera.Exists())
                view.State = view.Camera.Look();
            seen = RigState.Blend(seen, view.State, view.Share);
        }
        return seen;
    }

    RigState Seen() =>
        GetComponent<Camera>() is { } camera ? RigState.Of(camera) : new(transform.position, transform.rotation, RigLens.Default);

    RigBlend BlendTo(RigCamera next) => customBlends?.Find(liveCamera?.name ?? "", next.name) ?? defaultBlend;

    struct View(RigCamera? camera, RigBlend blend)
    {
        public readonly RigCamera? Camera = camera;
        public readonly RigBlend Blend = blend;
        public double Elapsed;

        /// <summary>What it showed last, which stays when the camera is destroyed.</summary>
        public RigState State;

        public readonly float Share => Elapsed >= Blend.Duration ? 1f : Blend.Evaluate((float)(Elapsed / Blend.Duration));
    }
}

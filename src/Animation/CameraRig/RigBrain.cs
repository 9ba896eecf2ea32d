using System.Runtime.InteropServices;

namespace Engine.CameraRig;

/// <summary>Specifies when a brain updates its camera.</summary>
[ScriptApi]
public enum RigUpdateMode
{
    /// <summary>The brain updates the camera in every frame while there is an enabled rig camera.</summary>
    Smart,

    /// <summary>The brain does not update the camera. Other code calls <see cref="RigBrain.Step"/> and uses the result.</summary>
    Manual,
}

/// <summary>
/// Controls a camera. The camera shows the view of the rig camera with the highest priority. When another rig camera gets the
/// highest priority, the brain blends from the currently visible view to the new one, even during another blend.
/// </summary>
[ScriptApi]
[UpdateOrder(UpdateOrderAttribute.CameraRigs)]
public sealed class RigBrain : Component
{
    public RigUpdateMode updateMode;

    /// <summary>Gets or sets whether blends use unscaled time.</summary>
    public bool ignoreTimeScale;

    public RigBlend defaultBlend = new();
    public RigBlendSettings? customBlends;

    /// <summary>The active views, each blended over those before it. The first is the oldest visible view.</summary>
    readonly List<View> views = [];
    int startFrame;

    /// <summary>Gets the number of the frame in which the brain was last updated.</summary>
    public int lastFrame { get; private set; }

    /// <summary>Gets the rig camera that is visible or being blended in, or null if there is none.</summary>
    public RigCamera? liveCamera => views.Count > 0 && views[^1].Camera is { } camera && camera.Exists() ? camera : null;

    public bool isBlending => views.Count > 1;

    /// <summary>Gets the total duration of the current blend in seconds, or 0 if there is none.</summary>
    public float blendDuration => isBlending ? views[^1].Blend.Duration : 0f;

    public override void OnDisable() => views.Clear();

    public override void LateUpdate()
    {
        if (updateMode == RigUpdateMode.Manual || RigCamera.HighestPriority is null || GetComponent<Camera>() is not { } camera)
            return;
        RigState state = Step();
        camera.transform.SetPositionAndRotation(state.position, state.rotation);
        (camera.fieldOfView, camera.nearClipPlane, camera.farClipPlane) = state.lens;
    }

    /// <summary>
    /// Ends all blends and uses the given view as the start of the next blend. Call this after other code has controlled the
    /// camera.
    /// </summary>
    public void StartFrom(RigState state)
    {
        startFrame = Time.frameCount;
        views.Clear();
        views.Add(new(null, new(RigBlendStyle.Cut, 0f)) { State = state });
    }

    /// <summary>
    /// Updates the blends and returns the resulting view without changing the camera. Time only advances in the first call of
    /// each frame. Until there is a rig camera, the result is the view from <see cref="StartFrom"/>, or the current view of the
    /// camera.
    /// </summary>
    public RigState Step(float speed = 1f)
    {
        if (views.Count == 0)
            StartFrom(GetCameraState());
        float elapsed =
            lastFrame == Time.frameCount ? 0f
            : ignoreTimeScale ? Time.unscaledDeltaTime
            : Time.deltaTime;
        lastFrame = Time.frameCount;
        elapsed *= speed > 0f ? speed : 0f;
        foreach (ref View view in CollectionsMarshal.AsSpan(views))
            view.ElapsedTime += elapsed;
        if (RigCamera.HighestPriority is { } topCamera && topCamera != liveCamera)
        {
            // A rig camera that was activated after the previous update has been blending in since then.
            bool isNew = Math.Max(RigCamera.LastChangeFrame, startFrame) == Time.frameCount;
            views.Add(new(topCamera, FindBlend(topCamera)) { ElapsedTime = isNew ? 0f : elapsed });
        }

        int lastHidden = views.FindLastIndex(view => view.ElapsedTime >= view.Blend.Duration);
        if (lastHidden > 0)
            views.RemoveRange(0, lastHidden);
        RigState result = default;
        foreach (ref View view in CollectionsMarshal.AsSpan(views))
        {
            if (view.Camera.Exists())
                view.State = view.Camera.UpdateView();
            result = RigState.Blend(result, view.State, view.Weight);
        }
        return result;
    }

    RigState GetCameraState() =>
        GetComponent<Camera>() is { } camera ? RigState.Of(camera) : new(transform.position, transform.rotation, RigLens.Default);

    RigBlend FindBlend(RigCamera next) => customBlends?.Find(liveCamera?.name ?? "", next.name) ?? defaultBlend;

    struct View(RigCamera? camera, RigBlend blend)
    {
        public readonly RigCamera? Camera = camera;
        public readonly RigBlend Blend = blend;
        public double ElapsedTime;

        /// <summary>
        /// The last view of the rig camera. If the rig camera is destroyed during a blend, the blend continues with this view.
        /// </summary>
        public RigState State;

        public readonly float Weight =>
            ElapsedTime >= Blend.Duration ? 1f : Blend.Evaluate((float)(ElapsedTime / Blend.Duration));
    }
}

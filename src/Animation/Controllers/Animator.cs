using Engine.Animation;

namespace Engine;

/// <summary>
/// Plays the animations of a controller on an object and its descendants. Bones are normal scene objects, and other code can
/// control those that no clip animates. The events of the clips call methods of the other components of the animator's object.
/// </summary>
/// <remarks>
/// Changes become visible in the next evaluation. By default, this happens once per frame, after <see cref="Component.Update"/>
/// and before <see cref="Component.LateUpdate"/>. When the object is deactivated, the current states are exited. When it is
/// activated again, all layers start with their first state, and the parameters keep their values.
/// </remarks>
[ScriptApi]
public sealed partial class Animator : Component, ICopyHook
{
    const float MaxDeltaTime = 1f / 3f;

    [Stored("controller")]
    AnimatorControllerBase? assignedController;

    ControllerPlayer? player;
    Rig? rig;
    Pose? pose;
    bool isStopped;
    bool wasInactive;

    /// <summary>Whether <see cref="poseModifier"/> has changed since the pose was last set.</summary>
    bool isPoseModifierNew;

    /// <summary>
    /// Whether no pose has been applied to <see cref="rig"/> yet. A stopped animator does not apply one: if its object is a
    /// copy, the bones already have the pose of the original.
    /// </summary>
    bool isRigNew;

    /// <summary>
    /// Gets or sets the controller. If the new controller differs from the previous one only in its clips, the states continue.
    /// After any other change, parameters with the same name and type keep their values.
    /// </summary>
    public AnimatorControllerBase? controller
    {
        get => assignedController.Exists() ? assignedController : null;
        set => assignedController = value;
    }

    /// <summary>
    /// Gets or sets an object that identifies the skeleton. Tools use it to distinguish characters with different skeletons.
    /// </summary>
    [Stored]
    public Object? avatar { get; set; }

    /// <summary>Gets or sets the speed of all animations. 1 is normal speed, and negative values play backward.</summary>
    [Stored]
    public float speed { get; set; } = 1f;

    /// <summary>
    /// Has no effect, because the animator does not support root motion. The property exists for scripts that set it.
    /// </summary>
    [Stored]
    public bool applyRootMotion { get; set; }

    [Stored]
    public AnimatorUpdateMode updateMode { get; set; }

    [Stored]
    public AnimatorCullingMode cullingMode { get; set; }

    /// <summary>Gets whether the animator has a controller that can run.</summary>
    public bool hasBoundPlayables => Player is not null;

    /// <summary>
    /// Gets or sets a callback that can change the pose from the controller before it is applied to the bones. The callback
    /// also runs without a controller. Playable graphs use it.
    /// </summary>
    [NoVAzaviz]
    public Action<Pose>? poseModifier
    {
        get;
        set => (field, isPoseModifierNew) = (value, true);
    }

    /// <summary>
    /// Gets whether the animator is playing. After <see cref="Stop"/>, only <see cref="Evaluate"/> advances it.
    /// </summary>
    public bool isPlaying => !isStopped;

    /// <summary>
    /// Gets the elapsed time of this frame in seconds for animations that use unscaled time. It is at most a third of a second,
    /// so that animations continue instead of jumping after a long interruption.
    /// </summary>
    [NoVAzaviz]
    public static float limitedUnscaledDeltaTime => Math.Min(Time.unscaledDeltaTime, MaxDeltaTime);

    /// <summary>Returns the hash of the name of a state, state machine or parameter.</summary>
    public static int StringToHash(string name) => NameHash.Compute(name);

    /// <summary>Continues after <see cref="Stop"/>.</summary>
    public void Play() => isStopped = false;

    /// <summary>
    /// Stops all animations until <see cref="Play()"/> is called. <see cref="Evaluate(float)"/> still advances them.
    /// </summary>
    public void Stop() => isStopped = true;

    /// <summary>
    /// Advances the animations by a number of seconds, multiplied by <see cref="speed"/>, and immediately sets the new pose.
    /// With 0, only pending changes are made: transitions whose conditions are met have started when the call returns.
    /// </summary>
    public void Evaluate(float seconds) => Evaluate(seconds, isVisible: true);

    /// <summary>Searches for the animated objects again. Call this after bones have been replaced.</summary>
    public void Rebind() => UseRig(rig?.CreateFor(transform));

    /// <summary>Restarts each layer with its first state. The parameters keep their values.</summary>
    [NoVAzaviz]
    public void Restart()
    {
        restartCount++;
        player?.Restart();
        player?.Events.Dispatch(this);
    }

    /// <summary>Gets the number of restarts, either by <see cref="Restart"/> or because the object was activated again.</summary>
    [NoVAzaviz]
    public int restartCount
    {
        get
        {
            // Access the player first to perform a pending restart.
            _ = Player;
            return field;
        }
        private set;
    }

    public override void OnEnable()
    {
        // The pose may be outdated, so update it even if no camera sees the object.
        LastVisibleFrame = 0;
        AnimatorUpdater.Add(this);
    }

    public override void OnDisable()
    {
        wasInactive = !sceneObject.activeInHierarchy;
        AnimatorUpdater.Remove(this);
        if (!wasInactive)
            return;
        // Other code may be waiting for the end of a state, and the object may never be activated again.
        player?.ReportExits();
        player?.Events.Dispatch(this);
    }

    /// <summary>
    /// Gets the number of the last frame in which a camera saw a part of the character, or 0 if none did since the animator was
    /// enabled.
    /// </summary>
    internal int LastVisibleFrame { get; private set; }

    /// <summary>
    /// Marks the character as visible, and also the characters that carry it. For example, a horse outside the image must still
    /// move its visible rider.
    /// </summary>
    internal void MarkVisible()
    {
        if (LastVisibleFrame == Time.frameCount)
            return;
        LastVisibleFrame = Time.frameCount;
        transform.parent?.sceneObject.GetComponentInParent<Animator>()?.MarkVisible();
    }

    /// <summary>
    /// Advances the animations by a number of seconds, unless the animator is stopped. Called in each step of the animator's
    /// clock.
    /// </summary>
    internal void Run(float seconds)
    {
        bool isVisible =
            cullingMode == AnimatorCullingMode.AlwaysAnimate || LastVisibleFrame == 0 || LastVisibleFrame >= Time.frameCount - 1;
        if (!isStopped)
            Evaluate(seconds, isVisible);
        else if (isVisible && (poseModifier is not null || isPoseModifierNew))
            SetPose(Player);
    }

    /// <summary>Sets the current pose without advancing the time.</summary>
    internal void RefreshPose()
    {
        if (isActiveAndEnabled)
            SetPose(Player);
    }

    /// <summary>
    /// Copies the initial values of the animated objects, so that a character that is copied during an animation can return to
    /// them.
    /// </summary>
    void ICopyHook.OnCopied(Component original, CopyMap copies) => UseRig(((Animator)original).rig?.CreateFor(transform, copies));

    /// <summary>Gets the player that runs the controller, or null if there is no controller that can run.</summary>
    ControllerPlayer? Player
    {
        get
        {
            if (!assignedController.Exists())
                return null;
            if (player?.Controller != assignedController)
                UpdatePlayer(assignedController);
            // The restart is not done in OnEnable, because components that are enabled earlier may already have started a state.
            if (wasInactive && sceneObject.activeInHierarchy)
            {
                wasInactive = false;
                Restart();
            }
            return player;
        }
    }

    void UpdatePlayer(AnimatorControllerBase controller)
    {
        if (player is not null && player.HasPlanOf(controller))
        {
            player.SetController(controller);
            return;
        }
        var previous = player;
        player = ControllerPlayer.Create(controller);
        if (previous is not null)
            player?.CopyValues(previous);
    }

    void Evaluate(float seconds, bool isVisible)
    {
        var currentPlayer = Player;
        currentPlayer?.Advance((double)seconds * speed);
        if (isVisible && (currentPlayer is not null || poseModifier is not null || isPoseModifierNew || isRigNew))
            SetPose(currentPlayer);
        currentPlayer?.Events.Dispatch(this);
    }

    void SetPose(ControllerPlayer? currentPlayer)
    {
        if (rig is null)
            UseRig(new(transform));
        else if (poseModifier is null && !isPoseModifierNew && !isRigNew && currentPlayer?.HasChanged != true)
            return;
        isPoseModifierNew = isRigNew = false;
        rig!.StoreInitialValues();
        pose!.Clear();
        currentPlayer?.AddTo(pose);
        poseModifier?.Invoke(pose);
        rig.Apply(pose);
    }

    void UseRig(Rig? newRig) => (rig, pose, isRigNew) = (newRig, newRig is null ? null : new(newRig), true);
}

/// <summary>The clock of an <see cref="Animator"/>.</summary>
[ScriptApi]
public enum AnimatorUpdateMode
{
    Normal = 0,

    /// <summary>Updates the animator once in each fixed step of game time.</summary>
    FixedStep = 1,

    /// <summary>Uses unscaled time, so that the animator continues while the time scale is 0.</summary>
    UnscaledTime = 2,
}

/// <summary>Specifies how an <see cref="Animator"/> behaves while no camera sees the character.</summary>
[ScriptApi]
public enum AnimatorCullingMode
{
    AlwaysAnimate = 0,

    /// <summary>Stops updating the bones. States, events and callbacks continue.</summary>
    CullPose = 1,

    /// <summary>The same as <see cref="CullPose"/>.</summary>
    CullCompletely = 2,
}

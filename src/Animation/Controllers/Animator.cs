using Engine.Animation;

namespace Engine;

/// <summary>
/// Moves the objects below its own one, and the values of their components, as a controller says. Bones are plain objects: what no
/// clip moves is left to others. The components beside it get the events of the clips.
/// </summary>
/// <remarks>
/// What the controller decides counts from the next evaluation on, which is once a frame, after all updates. When the object is
/// activated anew, the states begin from the start and the parameters stay. Those that played are left when it is deactivated.
/// </remarks>
[ScriptApi]
public sealed partial class Animator : Component, ICopyHook
{
    const float LongestStep = 1f / 3f;

    [Stored("controller")]
    AnimatorControllerBase? chosen;

    ControllerPlayer? player;
    Rig? rig;
    Pose? pose;
    bool isStopped;
    bool wasInactive;

    /// <summary>What lies over the pose is another thing than when it was last set.</summary>
    bool isOverNew;

    /// <summary>The pose has not been set on this rig yet. While the animator is stopped that can wait: a copy stays as it was made.</summary>
    bool isRigNew;

    /// <summary>
    /// What is played. One with the same base only brings other clips: states go on. After any other change the parameters that
    /// both know keep their values.
    /// </summary>
    public AnimatorControllerBase? controller
    {
        get => chosen.Exists() ? chosen : null;
        set => chosen = value;
    }

    /// <summary>Tells figures with different skeletons apart, for tools that compare them.</summary>
    [Stored]
    public Object? avatar { get; set; }

    /// <summary>How fast everything runs: 1 as usual, below 0 backwards.</summary>
    [Stored]
    public float speed { get; set; } = 1f;

    /// <summary>Kept for scripts: clips never move the figure itself.</summary>
    [Stored]
    public bool applyRootMotion { get; set; }

    [Stored]
    public AnimatorUpdateMode updateMode { get; set; }

    [Stored]
    public AnimatorCullingMode cullingMode { get; set; }

    /// <summary>Whether there is a controller that can run.</summary>
    public bool hasBoundPlayables => Player is not null;

    /// <summary>
    /// Lays something over the pose of the controller each time that this is set, also when there is none: a graph of playables does so.
    /// </summary>
    [NoVAzaviz]
    public Action<Pose>? over
    {
        get;
        set => (field, isOverNew) = (value, true);
    }

    /// <summary>False after <see cref="Stop"/>: then only <see cref="Evaluate"/> moves it on.</summary>
    public bool isPlaying => !isStopped;

    /// <summary>
    /// By how much all that goes by the clock moves on in this frame. After a long pause it goes on instead of jumping, as in game time.
    /// </summary>
    [NoVAzaviz]
    public static float unscaledStep => Math.Min(Time.unscaledDeltaTime, LongestStep);

    /// <summary>The number that stands for the name of a state, machine or parameter.</summary>
    public static int StringToHash(string name) => NameHash.Of(name);

    /// <summary>Goes on after <see cref="Stop"/>.</summary>
    public void Play() => isStopped = false;

    /// <summary>Lets everything stand until <see cref="Play()"/>.</summary>
    public void Stop() => isStopped = true;

    /// <summary>
    /// Moves on by these seconds and sets the new pose, at once. With 0 it only does what is due: transitions whose conditions hold
    /// have begun when the call returns.
    /// </summary>
    public void Evaluate(float seconds) => Evaluate(seconds, isSeen: true);

    /// <summary>Looks for the objects that the clips move anew: to be called when bones have been exchanged.</summary>
    public void Rebind() => Use(rig?.For(transform));

    /// <summary>Begins anew: each layer with its first state. The parameters stay.</summary>
    [NoVAzaviz]
    public void Restart()
    {
        restarts++;
        player?.Restart();
        player?.Happenings.Tell(this);
    }

    /// <summary>How often that has happened, be it by a call or because the object was activated anew.</summary>
    [NoVAzaviz]
    public int restarts
    {
        get
        {
            // One that is due counts.
            _ = Player;
            return field;
        }
        private set;
    }

    public override void OnEnable()
    {
        // Whoever sees it next sees it in the pose of now.
        SeenIn = 0;
        Animators.Add(this);
    }

    public override void OnDisable()
    {
        wasInactive = !sceneObject.activeInHierarchy;
        Animators.Remove(this);
        if (!wasInactive)
            return;
        // Somebody may wait for the end of a motion, and the object may stay as it is for good.
        player?.TellEnds();
        player?.Happenings.Tell(this);
    }

    /// <summary>The frame in which a camera last saw a part of the figure; 0 when none ever has.</summary>
    internal int SeenIn { get; private set; }

    /// <summary>A camera sees a part of the figure. Whoever carries it has to move as well: a horse below the picture, say.</summary>
    internal void NoteSeen()
    {
        if (SeenIn == Time.frameCount)
            return;
        SeenIn = Time.frameCount;
        transform.parent?.sceneObject.GetComponentInParent<Animator>()?.NoteSeen();
    }

    /// <summary>Moves on with its clock.</summary>
    internal void Run(float seconds)
    {
        bool isSeen = cullingMode == AnimatorCullingMode.AlwaysAnimate || SeenIn == 0 || SeenIn >= Time.frameCount - 1;
        if (!isStopped)
            Evaluate(seconds, isSeen);
        else if (isSeen && (over is not null || isOverNew))
            SetPose(Player);
    }

    /// <summary>Sets the pose of now; no time passes.</summary>
    internal void ShowPose()
    {
        if (isActiveAndEnabled)
            SetPose(Player);
    }

    /// <summary>The copy of a figure in the middle of an action knows what it goes back to after that.</summary>
    void ICopyHook.CopiedFrom(Component original, CopiedObjects copies) => Use(((Animator)original).rig?.For(transform, copies));

    /// <summary>What runs the controller; null while there is none.</summary>
    ControllerPlayer? Player
    {
        get
        {
            if (!chosen.Exists())
                return null;
            if (player?.Controller != chosen)
                TakeUp(chosen);
            // Not in OnEnable: components whose turn comes before this one's may play something already.
            if (wasInactive && sceneObject.activeInHierarchy)
            {
                wasInactive = false;
                Restart();
            }
            return player;
        }
    }

    void TakeUp(AnimatorControllerBase controller)
    {
        if (player is not null && player.Fits(controller))
        {
            player.Use(controller);
            return;
        }
        var former = player;
        player = ControllerPlayer.Of(controller);
        if (former is not null)
            player?.TakeValues(former);
    }

    void Evaluate(float seconds, bool isSeen)
    {
        var running = Player;
        running?.Advance((double)seconds * speed);
        if (isSeen && (running is not null || over is not null || isOverNew || isRigNew))
            SetPose(running);
        running?.Happenings.Tell(this);
    }

    void SetPose(ControllerPlayer? running)
    {
        if (rig is null)
            Use(new(transform));
        else if (over is null && !isOverNew && !isRigNew && running?.HasMoved != true)
            return;
        isOverNew = isRigNew = false;
        rig!.NoteRest();
        pose!.Clear();
        running?.AddTo(pose);
        over?.Invoke(pose);
        rig.Apply(pose);
    }

    void Use(Rig? found) => (rig, pose, isRigNew) = (found, found is null ? null : new(found), true);
}

/// <summary>Which clock an <see cref="Animator"/> goes by.</summary>
[ScriptApi]
public enum AnimatorUpdateMode
{
    Normal = 0,

    /// <summary>In the fixed steps of game time.</summary>
    FixedStep = 1,

    /// <summary>Goes on while the game stands still.</summary>
    UnscaledTime = 2,
}

/// <summary>What an <see cref="Animator"/> does while no camera sees the figure.</summary>
[ScriptApi]
public enum AnimatorCullingMode
{
    AlwaysAnimate = 0,

    /// <summary>The bones stand still; states, events and callbacks go on.</summary>
    CullPose = 1,

    /// <summary>As <see cref="CullPose"/>.</summary>
    CullCompletely = 2,
}

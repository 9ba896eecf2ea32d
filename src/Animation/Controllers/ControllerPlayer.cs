namespace Engine.Animation;

/// <summary>
/// Runs a controller for one character: stores the values of its parameters and the states of its layers. The player does not
/// change any objects itself. Its result is added to a <see cref="Pose"/>, which an <see cref="Animator"/> applies or a playable
/// mixes with others.
/// </summary>
public sealed class ControllerPlayer
{
    readonly ControllerPlan plan;
    readonly int[] users;
    int clipsVersion = -1;
    int posedVersion = -1;
    bool hasUsed;

    /// <summary>Creates a player, or returns null if the controller has nothing to play.</summary>
    public static ControllerPlayer? Of(AnimatorControllerBase controller) =>
        controller.Plan is { } plan ? new(controller, plan) : null;

    ControllerPlayer(AnimatorControllerBase controller, ControllerPlan plan)
    {
        this.plan = plan;
        Values = Array.ConvertAll(plan.Parameters, parameter => (double)parameter.value);
        users = new int[Values.Length];
        Clips = new AnimationClip?[plan.Clips.Length];
        Behaviours = [.. plan.Behaviours.Select(Object.Instantiate)];
        Use(controller);
        Layers = new LayerPlayer[plan.Layers.Length];
        for (int i = 0; i < Layers.Length; i++)
            Layers[i] = new(this, plan.Layers[i], i);
        Restart();
    }

    public AnimatorControllerBase Controller { get; private set; } = null!;

    internal LayerPlayer[] Layers { get; }
    internal StateBehaviour[] Behaviours { get; }
    internal Happenings Happenings { get; } = new();

    /// <summary>Gets the current clips in the order of the plan's clips. Clips that do not exist any more are null.</summary>
    internal AnimationClip?[] Clips { get; }
    internal double[] Values { get; }

    /// <summary>Gets or sets the number of the state that was started last.</summary>
    internal long LastNumber { get; set; }

    /// <summary>Gets or sets the number of transitions between state machines that are currently being followed.</summary>
    internal int Steps { get; set; }

    /// <summary>Gets a number that increases when the result may have changed without an advance in time.</summary>
    internal int Version { get; set; }

    internal AnimatorParameter[] Parameters =>
        [.. plan.Parameters.Select((parameter, i) => parameter with { value = (float)Values[i] })];

    internal int ParameterOf(int hash) => plan.ParameterOf(hash);

    internal AnimatorParameterKind KindOf(int parameter) => plan.Parameters[parameter].kind;

    internal void Set(int parameter, double value)
    {
        users[parameter] = 0;
        if (Values[parameter] == value)
            return;
        Values[parameter] = value;
        Version++;
    }

    /// <summary>Takes over the values of parameters that have the same name and type.</summary>
    internal void TakeValues(ControllerPlayer former)
    {
        for (int i = 0; i < Values.Length; i++)
        {
            int place = former.ParameterOf(NameHash.Of(plan.Parameters[i].name));
            if (place >= 0 && former.KindOf(place) == KindOf(i))
                Values[i] = former.Values[place];
        }
    }

    /// <summary>Returns whether the controller differs from the current one only in its clips.</summary>
    internal bool Fits(AnimatorControllerBase controller) => controller.Plan == plan;

    internal void Use(AnimatorControllerBase controller)
    {
        Controller = controller;
        clipsVersion = -1;
        UpdateClips();
    }

    /// <inheritdoc cref="LayerPlayer.TellEnds"/>
    internal void TellEnds()
    {
        Happenings.Begin();
        foreach (LayerPlayer layer in Layers)
            layer.TellEnds();
    }

    internal void Restart()
    {
        TellEnds();
        foreach (LayerPlayer layer in Layers)
            layer.Restart();
        // The initial states use triggers when they actually start, in the next evaluation.
        Array.Clear(users);
    }

    /// <summary>Advances the time by a number of seconds, which can be negative.</summary>
    public void Advance(double seconds)
    {
        if (!double.IsFinite(seconds))
            seconds = 0;
        UpdateClips();
        Happenings.Begin();
        foreach (LayerPlayer layer in Layers)
            layer.Advance(seconds);
        if (hasUsed)
            ResetUsed();
    }

    /// <summary>Gets whether the result has changed since the last call of <see cref="AddTo"/>.</summary>
    public bool HasMoved => Version != posedVersion || Array.Exists(Layers, static layer => layer.HasMoved);

    /// <summary>Applies the result on top of a pose.</summary>
    /// <param name="fromStart">
    /// Whether to use the start of all motions. This is the reference pose for additive animations.
    /// </param>
    public void AddTo(Pose pose, bool fromStart = false)
    {
        posedVersion = Version;
        foreach (LayerPlayer layer in Layers)
            layer.AddTo(pose, fromStart);
    }

    /// <summary>
    /// Returns the value of a parameter for a layer. A trigger that the layer has already used counts as not set.
    /// </summary>
    internal double ValueFor(int layer, int parameter) => (users[parameter] & 1 << layer) != 0 ? 0 : Values[parameter];

    /// <summary>Marks a parameter as used by a transition of the layer.</summary>
    internal void Use(int layer, int parameter)
    {
        if (KindOf(parameter) != AnimatorParameterKind.Trigger)
            return;
        users[parameter] |= 1 << layer;
        hasUsed = true;
    }

    /// <summary>Resets the used triggers after all layers had the opportunity to use them.</summary>
    void ResetUsed()
    {
        hasUsed = false;
        for (int i = 0; i < users.Length; i++)
            if (users[i] != 0)
                Values[i] = users[i] = 0;
    }

    void UpdateClips()
    {
        if (clipsVersion == Controller.ClipsVersion)
            return;
        clipsVersion = Controller.ClipsVersion;
        Controller.FillIn(Clips);
        Version++;
    }
}

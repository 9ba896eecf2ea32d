namespace Engine.Animation;

/// <summary>
/// A controller at work for one figure: its parameters, its layers and what they play. It moves nothing itself:
/// <see cref="AddTo"/> says what there is to be seen, to an <see cref="Animator"/> or to whoever mixes it with other things.
/// </summary>
public sealed class ControllerPlayer
{
    readonly ControllerPlan plan;
    readonly int[] users;
    int clipsVersion = -1;
    int posedVersion = -1;
    bool hasUsed;

    /// <summary>Null where a controller has nothing to play.</summary>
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

    /// <summary>What is played in the places of the plan's clips; null for what does not exist any more.</summary>
    internal AnimationClip?[] Clips { get; }
    internal double[] Values { get; }

    /// <summary>The number of the last state that was begun.</summary>
    internal long LastNumber { get; set; }

    /// <summary>How many ways from machine to machine are being followed.</summary>
    internal int Steps { get; set; }

    /// <summary>Grows when there may be something else to be seen though no time has passed.</summary>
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

    /// <summary>Takes over the values of parameters with the same name and kind.</summary>
    internal void TakeValues(ControllerPlayer former)
    {
        for (int i = 0; i < Values.Length; i++)
        {
            int place = former.ParameterOf(NameHash.Of(plan.Parameters[i].name));
            if (place >= 0 && former.KindOf(place) == KindOf(i))
                Values[i] = former.Values[place];
        }
    }

    /// <summary>Whether the controller differs from the present one in its clips alone.</summary>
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
        // They use triggers when they really begin, with the next evaluation.
        Array.Clear(users);
    }

    /// <summary>Moves on by these seconds, back if they are below 0.</summary>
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

    /// <summary>Whether there is anything else to be seen than when it was last asked for.</summary>
    public bool HasMoved => Version != posedVersion || Array.Exists(Layers, static layer => layer.HasMoved);

    /// <summary>Lays what is to be seen over a pose.</summary>
    /// <param name="fromStart">All motions at their beginnings, from where movements are added to others.</param>
    public void AddTo(Pose pose, bool fromStart = false)
    {
        posedVersion = Version;
        foreach (LayerPlayer layer in Layers)
            layer.AddTo(pose, fromStart);
    }

    /// <summary>A parameter as a layer sees it: a trigger that it has used is not set any more.</summary>
    internal double ValueFor(int layer, int parameter) => (users[parameter] & 1 << layer) != 0 ? 0 : Values[parameter];

    /// <summary>A layer has taken a way because of the parameter.</summary>
    internal void Use(int layer, int parameter)
    {
        if (KindOf(parameter) != AnimatorParameterKind.Trigger)
            return;
        users[parameter] |= 1 << layer;
        hasUsed = true;
    }

    /// <summary>Used triggers go when all layers have had the chance to use them.</summary>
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

namespace Engine.Animation;

/// <summary>
/// Runs a controller for one character: stores the values of its parameters and the states of its layers. The player does not
/// change any objects itself. Its result is added to a <see cref="Pose"/>, which an <see cref="Animator"/> applies or a playable
/// mixes with others.
/// </summary>
public sealed class ControllerPlayer
{
    readonly ControllerPlan plan;
    readonly int[] layersThatUsed;
    int clipsVersion = -1;
    int appliedVersion = -1;
    bool hasUsedTriggers;

    /// <summary>Creates a player, or returns null if the controller has nothing to play.</summary>
    public static ControllerPlayer? Create(AnimatorControllerBase controller) =>
        controller.Plan is { } plan ? new(controller, plan) : null;

    ControllerPlayer(AnimatorControllerBase controller, ControllerPlan plan)
    {
        this.plan = plan;
        Values = Array.ConvertAll(plan.Parameters, parameter => (double)parameter.value);
        layersThatUsed = new int[Values.Length];
        Clips = new AnimationClip?[plan.Clips.Length];
        Behaviours = [.. plan.Behaviours.Select(Object.Instantiate)];
        SetController(controller);
        Layers = new LayerPlayer[plan.Layers.Length];
        for (int i = 0; i < Layers.Length; i++)
            Layers[i] = new(this, plan.Layers[i], i);
        Restart();
    }

    public AnimatorControllerBase Controller { get; private set; } = null!;

    internal LayerPlayer[] Layers { get; }
    internal StateBehaviour[] Behaviours { get; }
    internal AnimationEventQueue Events { get; } = new();

    /// <summary>Gets the current clips in the order of <see cref="ControllerPlan.Clips"/>. Destroyed clips are null.</summary>
    internal AnimationClip?[] Clips { get; }
    internal double[] Values { get; }

    /// <summary>Gets or sets the number of the state that was started last.</summary>
    internal long LastStateNumber { get; set; }

    /// <summary>
    /// Gets or sets the number of nested calls of <see cref="LayerPlayer.FindTargetState"/>, which is limited to prevent
    /// endless loops.
    /// </summary>
    internal int TransitionDepth { get; set; }

    /// <summary>
    /// Gets or sets a number that increases when the pose may have changed for another reason than the passage of time.
    /// </summary>
    internal int Version { get; set; }

    internal AnimatorParameter[] Parameters =>
        [.. plan.Parameters.Select((parameter, i) => parameter with { value = (float)Values[i] })];

    internal int FindParameter(int hash) => plan.FindParameter(hash);

    internal AnimatorParameterKind GetKind(int parameter) => plan.Parameters[parameter].kind;

    internal void Set(int parameter, double value)
    {
        layersThatUsed[parameter] = 0;
        if (Values[parameter] == value)
            return;
        Values[parameter] = value;
        Version++;
    }

    /// <summary>Copies the values of parameters that have the same name and type in the previous player.</summary>
    internal void CopyValues(ControllerPlayer previous)
    {
        for (int i = 0; i < Values.Length; i++)
        {
            int index = previous.FindParameter(NameHash.Compute(plan.Parameters[i].name));
            if (index >= 0 && previous.GetKind(index) == GetKind(i))
                Values[i] = previous.Values[index];
        }
    }

    /// <summary>Returns whether a controller differs from the current one only in its clips.</summary>
    internal bool HasPlanOf(AnimatorControllerBase controller) => controller.Plan == plan;

    internal void SetController(AnimatorControllerBase controller)
    {
        Controller = controller;
        clipsVersion = -1;
        UpdateClips();
    }

    /// <inheritdoc cref="LayerPlayer.ReportExits"/>
    internal void ReportExits()
    {
        Events.StartEvaluation();
        foreach (LayerPlayer layer in Layers)
            layer.ReportExits();
    }

    internal void Restart()
    {
        ReportExits();
        foreach (LayerPlayer layer in Layers)
            layer.Restart();
        // The initial states use triggers when they actually start, in the next evaluation.
        Array.Clear(layersThatUsed);
    }

    /// <summary>Advances the time by a number of seconds, which can be negative.</summary>
    public void Advance(double seconds)
    {
        if (!double.IsFinite(seconds))
            seconds = 0;
        UpdateClips();
        Events.StartEvaluation();
        foreach (LayerPlayer layer in Layers)
            layer.Advance(seconds);
        if (hasUsedTriggers)
            ResetUsedTriggers();
    }

    /// <summary>Gets whether the pose has changed since the last call of <see cref="AddTo"/>.</summary>
    public bool HasChanged => Version != appliedVersion || Array.Exists(Layers, static layer => layer.HasChanged);

    /// <summary>Applies the pose of the controller on top of another pose.</summary>
    /// <param name="fromStart">
    /// Whether to use the start of all motions. This is the reference pose for additive animations.
    /// </param>
    public void AddTo(Pose pose, bool fromStart = false)
    {
        appliedVersion = Version;
        foreach (LayerPlayer layer in Layers)
            layer.AddTo(pose, fromStart);
    }

    /// <summary>
    /// Returns the value of a parameter for a layer. A trigger that the layer has already used counts as not set.
    /// </summary>
    internal double GetValue(int layer, int parameter) => (layersThatUsed[parameter] & 1 << layer) != 0 ? 0 : Values[parameter];

    /// <summary>Marks a trigger as used by a transition of a layer. Does nothing for other types of parameters.</summary>
    internal void MarkUsed(int layer, int parameter)
    {
        if (GetKind(parameter) != AnimatorParameterKind.Trigger)
            return;
        layersThatUsed[parameter] |= 1 << layer;
        hasUsedTriggers = true;
    }

    /// <summary>Resets the used triggers after all layers had the opportunity to use them.</summary>
    void ResetUsedTriggers()
    {
        hasUsedTriggers = false;
        for (int i = 0; i < layersThatUsed.Length; i++)
            if (layersThatUsed[i] != 0)
                Values[i] = layersThatUsed[i] = 0;
    }

    void UpdateClips()
    {
        if (clipsVersion == Controller.ClipsVersion)
            return;
        clipsVersion = Controller.ClipsVersion;
        Controller.CopyClipsTo(Clips);
        Version++;
    }
}

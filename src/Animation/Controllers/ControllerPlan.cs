namespace Engine.Animation;

/// <summary>
/// The prepared form of a controller. All references by name are resolved. Invalid references are logged and ignored. All users
/// of the controller share the plan.
/// </summary>
sealed class ControllerPlan
{
    readonly Dictionary<int, int> parameterIndices = [];
    readonly List<AnimationClip> clips = [];

    public ControllerPlan(AnimatorController controller)
    {
        Controller = controller;
        Parameters = controller.parameters;
        for (int i = 0; i < Parameters.Length; i++)
            if (!parameterIndices.TryAdd(NameHash.Compute(Parameters[i].name), i))
                Report($"The name \"{Parameters[i].name}\" is used by two parameters.");
        Layers = [.. controller.layers.Select(layer => new LayerPlan(layer, this))];
        Clips = [.. clips];
    }

    public AnimatorController Controller { get; }
    public AnimatorParameter[] Parameters { get; }
    public LayerPlan[] Layers { get; }

    /// <summary>Gets all clips that the states can play, without duplicates, in the order of the states.</summary>
    public AnimationClip[] Clips { get; }

    /// <summary>Gets all state behaviours in the order of layers, state machines and states.</summary>
    public List<StateBehaviour> Behaviours { get; } = [];

    /// <summary>Returns the index of the parameter with the given name hash, or -1 if there is none.</summary>
    public int FindParameter(int hash) => parameterIndices.GetValueOrDefault(hash, -1);

    public int FindParameter(string name, string source)
    {
        int index = FindParameter(NameHash.Compute(name));
        if (index < 0)
            Report($"{source} uses the parameter \"{name}\", which does not exist");
        return index;
    }

    /// <summary>
    /// Returns the index of a clip in the list of clips, and adds the clip if necessary. Clips that are defined in the
    /// controller's file are identified by name, because several states can define the same clip.
    /// </summary>
    public int GetClipIndex(AnimationClip clip)
    {
        int index = clips.IndexOf(clip);
        if (index < 0 && IsEmbedded(clip))
            index = clips.FindIndex(other => other.name == clip.name && IsEmbedded(other));
        if (index >= 0)
            return index;
        clips.Add(clip);
        return clips.Count - 1;
    }

    bool IsEmbedded(AnimationClip clip) =>
        clip.name != "" && AssetFormats.GetPath(clip) is null && AssetFormats.GetPath(Controller) is not null;

    /// <summary>
    /// Adds the behaviours of a state or state machine to <see cref="Behaviours"/> and returns their range in that list.
    /// </summary>
    public Range AddBehaviours(StateBehaviour[] behaviours)
    {
        int first = Behaviours.Count;
        Behaviours.AddRange(behaviours.Where(behaviour => behaviour.Exists()));
        return first..Behaviours.Count;
    }

    public void Report(string problem) => Debug.LogError(problem, Controller);
}

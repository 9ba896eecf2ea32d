namespace Engine.Animation;

/// <summary>
/// A controller as it runs: what its parts call each other by names has been found, and what could not be found has been reported
/// and is left out. All who use the controller share it.
/// </summary>
sealed class ControllerPlan
{
    readonly Dictionary<int, int> parameterPlaces = [];
    readonly List<AnimationClip> clips = [];

    public ControllerPlan(AnimatorController controller)
    {
        Controller = controller;
        Parameters = controller.parameters;
        for (int i = 0; i < Parameters.Length; i++)
            if (!parameterPlaces.TryAdd(NameHash.Of(Parameters[i].name), i))
                Report($"there are two parameters \"{Parameters[i].name}\"");
        Layers = [.. controller.layers.Select(layer => new LayerPlan(layer, this))];
        Clips = [.. clips];
    }

    public AnimatorController Controller { get; }
    public AnimatorParameter[] Parameters { get; }
    public LayerPlan[] Layers { get; }

    /// <summary>Every clip that a state can play, once, in the order of the states.</summary>
    public AnimationClip[] Clips { get; }

    /// <summary>In the order of layers, machines and states.</summary>
    public List<StateBehaviour> Behaviours { get; } = [];

    /// <summary>The place of a parameter by the hash of its name, -1 when there is none.</summary>
    public int ParameterOf(int hash) => parameterPlaces.GetValueOrDefault(hash, -1);

    public int ParameterOf(string name, string user)
    {
        int place = ParameterOf(NameHash.Of(name));
        if (place < 0)
            Report($"{user} asks for a parameter \"{name}\", which does not exist");
        return place;
    }

    /// <summary>Clips that stand in the controller's file go by their names: several states can play the same one.</summary>
    public int ClipOf(AnimationClip clip)
    {
        int place = clips.IndexOf(clip);
        if (place < 0 && IsInFile(clip))
            place = clips.FindIndex(other => other.name == clip.name && IsInFile(other));
        if (place >= 0)
            return place;
        clips.Add(clip);
        return clips.Count - 1;
    }

    bool IsInFile(AnimationClip clip) =>
        clip.name != "" && AssetFormats.PathOf(clip) is null && AssetFormats.PathOf(Controller) is not null;

    /// <summary>The places of a state's or machine's behaviours among all.</summary>
    public Range Add(StateBehaviour[] behaviours)
    {
        int first = Behaviours.Count;
        Behaviours.AddRange(behaviours.Where(behaviour => behaviour.Exists()));
        return first..Behaviours.Count;
    }

    public void Report(string problem) => Debug.LogError(problem, Controller);
}

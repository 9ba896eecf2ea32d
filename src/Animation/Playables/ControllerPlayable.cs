using Engine.Animation;

namespace Engine.Playables;

/// <summary>Runs an animator controller in a playable graph.</summary>
public sealed class ControllerPlayable(PlayableGraph graph, AnimatorControllerBase controller) : Playable(graph)
{
    readonly ControllerPlayer? player = ControllerPlayer.Of(controller);

    public void SetFloat(string name, float value) => Set(NameHash.Of(name), value, $"\"{name}\"");

    public void SetFloat(int id, float value) => Set(id, value, $"with the hash {id}");

    internal override void AddTo(Pose pose, float share, bool fromStart)
    {
        if (player is null)
            return;
        if (pose.IsEmpty && share == 1f)
        {
            player.AddTo(pose, fromStart);
            return;
        }
        Pose own = pose.Over;
        own.Clear();
        player.AddTo(own, fromStart);
        pose.Add(own, share);
    }

    internal override void Tell(Animator? animator) => player?.Happenings.Tell(animator);

    private protected override void OnMoved(double from) => player?.Advance(time - from);

    void Set(int id, float value, string asked)
    {
        if (player is null)
            return;
        int parameter = player.ParameterOf(id);
        if (parameter >= 0 && player.KindOf(parameter) == AnimatorParameterKind.Float)
            player.Set(parameter, value);
        else
            Debug.LogWarning($"{controller} has no float parameter {asked}", controller);
    }
}

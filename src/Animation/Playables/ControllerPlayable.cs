/*
 * Forwards the graph's time steps, pose requests and events to one controller player, and does
 * nothing when creating that player returned null.
 */
using Engine.Animation;

namespace Engine.Playables;

/// <summary>Runs an animator controller in a playable graph.</summary>
public sealed class ControllerPlayable(PlayableGraph graph, AnimatorControllerBase controller) : Playable(graph)
{
    readonly ControllerPlayer? player = ControllerPlayer.Create(controller);

    public void SetFloat(string name, float value) => SetValue(NameHash.Compute(name), value, $"\"{name}\"");

    public void SetFloat(int id, float value) => SetValue(id, value, $"with the hash {id}");

    internal override void AddTo(Pose pose, float poseWeight, bool fromStart)
    {
        if (player is null)
            return;
        // The player's AddTo takes no weight, so it fills the pose directly only at weight 1 with
        // nothing else in it; otherwise its result is built separately and blended in.
        if (pose.IsEmpty && poseWeight == 1f)
        {
            player.AddTo(pose, fromStart);
            return;
        }
        Pose controllerPose = pose.TemporaryPose;
        controllerPose.Clear();
        player.AddTo(controllerPose, fromStart);
        pose.Add(controllerPose, poseWeight);
    }

    internal override void DispatchEvents(Animator? animator) => player?.Events.Dispatch(animator);

    /// <summary>
    /// Passes on the step, so 2.0 to 2.5 advances by 0.5; assigning time directly does not reach
    /// the player.
    /// </summary>
    private protected override void OnTimeChanged(double from) => player?.Advance(time - from);

    void SetValue(int id, float value, string description)
    {
        if (player is null)
            return;
        int parameter = player.FindParameter(id);
        // A negative index means not found, so it is ruled out before GetKind.
        if (parameter >= 0 && player.GetKind(parameter) == AnimatorParameterKind.Float)
            player.Set(parameter, value);
        else
            Debug.LogWarning($"{controller} has no float parameter {description}", controller);
    }
}

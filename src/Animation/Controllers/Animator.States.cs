using Engine.Animation;

namespace Engine;

// The states of the layers. They can be specified by name, full name ("Base Layer.Combat.Hit") or the hash of either. If a state
// does not exist, the call has no effect and a warning is logged.
public sealed partial class Animator
{
    public int layerCount => Player?.Layers.Length ?? 0;

    public string GetLayerName(int layer) => GetLayer(layer)?.Plan.Layer.name ?? "";

    /// <summary>Returns the index of the layer with the given name, or -1 if there is none.</summary>
    public int GetLayerIndex(string name) => Array.FindIndex(Player?.Layers ?? [], layer => layer.Plan.Layer.name == name);

    public float GetLayerWeight(int layer) => GetLayer(layer)?.Weight ?? 0f;

    /// <summary>Sets the weight with which a layer affects the pose, from 0 to 1.</summary>
    public void SetLayerWeight(int layer, float weight)
    {
        if (GetLayer(layer) is not { } layerPlayer)
            return;
        layerPlayer.Weight = Math.Clamp(weight, 0f, 1f);
        Player!.Version++;
    }

    public bool HasState(int layer, string state) => HasState(layer, StringToHash(state));

    public bool HasState(int layer, int state) =>
        Player is { } currentPlayer
        && (uint)layer < (uint)currentPlayer.Layers.Length
        && currentPlayer.Layers[layer].Plan.Find(state) is not null;

    /// <summary>Switches to a state immediately. If the state is already playing, it continues.</summary>
    /// <param name="layer">The index of the layer, or -1 for the first layer that has the state.</param>
    public void Play(string state, int layer = -1) => FindState(StringToHash(state), layer, state)?.Jump();

    public void Play(int state, int layer = -1) => FindState(state, layer)?.Jump();

    /// <summary>Plays a state from a position in its motion, from 0 to 1. With 1, the state shows its last pose.</summary>
    public void Play(string state, int layer, float normalizedTime) =>
        FindState(StringToHash(state), layer, state)?.Jump(normalizedTime);

    public void Play(int state, int layer, float normalizedTime) => FindState(state, layer)?.Jump(normalizedTime);

    /// <summary>Plays a state from a time of its motion, in seconds.</summary>
    public void PlayInFixedTime(string state, int layer, float time) =>
        FindState(StringToHash(state), layer, state)?.JumpToSeconds(time);

    public void PlayInFixedTime(int state, int layer, float time) => FindState(state, layer)?.JumpToSeconds(time);

    /// <summary>
    /// Fades to a state. The duration is a fraction of the new state's length, and the state starts at a position in its motion
    /// from 0 to 1.
    /// </summary>
    public void CrossFade(string state, float duration, int layer = -1, float normalizedTime = 0f) =>
        FindState(StringToHash(state), layer, state)?.Fade(duration, normalizedTime, isInLengths: true);

    public void CrossFade(int state, float duration, int layer = -1, float normalizedTime = 0f) =>
        FindState(state, layer)?.Fade(duration, normalizedTime, isInLengths: true);

    /// <summary>
    /// Fades to a state. The duration is in seconds, and the state starts at a position in its motion from 0 to 1.
    /// </summary>
    public void CrossFadeInFixedTime(string state, float seconds, int layer = -1, float normalizedTime = 0f) =>
        FindState(StringToHash(state), layer, state)?.Fade(seconds, normalizedTime, isInLengths: false);

    public void CrossFadeInFixedTime(int state, float seconds, int layer = -1, float normalizedTime = 0f) =>
        FindState(state, layer)?.Fade(seconds, normalizedTime, isInLengths: false);

    /// <summary>Returns the state that is playing. During a transition, this is still the previous state.</summary>
    public AnimatorStateInfo GetCurrentState(int layer) => GetLayer(layer)?.Current?.Info ?? default;

    /// <summary>Returns the state that is fading in, or the default value if there is none.</summary>
    public AnimatorStateInfo GetNextState(int layer) => GetLayer(layer)?.Next?.Info ?? default;

    public bool IsInTransition(int layer) => GetLayer(layer)?.Next is not null;

    /// <summary>
    /// Gets the index of the layer whose event or state callback is currently running, even if the callback has already started
    /// another state. The index is -1 if no callback is running.
    /// </summary>
    [NoVAzaviz]
    public int callingLayer => player?.Events.CurrentLayer?.Index ?? -1;

    /// <summary>
    /// Returns the clips that the current state plays. Clips of a blend tree with a weight of 0 are not included.
    /// </summary>
    public AnimationClip[] GetCurrentClips(int layer) =>
        GetLayer(layer) is { } layerPlayer ? layerPlayer.GetClips(layerPlayer.Current) : [];

    /// <summary>Returns the clips of the state that is fading in. The array is empty if there is none.</summary>
    public AnimationClip[] GetNextClips(int layer) =>
        GetLayer(layer) is { } layerPlayer ? layerPlayer.GetClips(layerPlayer.Next) : [];

    /// <summary>
    /// Returns this animator's instances of the state behaviours with the given type, in the order of the controller.
    /// </summary>
    public StateBehaviour[] GetBehaviours(Type type) => [.. (Player?.Behaviours ?? []).Where(type.IsInstanceOfType)];

    public T[] GetBehaviours<T>()
        where T : StateBehaviour => [.. (Player?.Behaviours ?? []).OfType<T>()];

    LayerPlayer? GetLayer(int layer)
    {
        if (Player is not { } currentPlayer)
            return null;
        if ((uint)layer < (uint)currentPlayer.Layers.Length)
            return currentPlayer.Layers[layer];
        Debug.LogWarning($"{controller} has no layer {layer}", this);
        return null;
    }

    /// <summary>Returns a state and its layer. Returns null and logs a warning if the state does not exist.</summary>
    Target? FindState(int hash, int layer, string? name = null)
    {
        if (Player is not { } currentPlayer)
            return null;
        for (int i = Math.Max(layer, 0); i < currentPlayer.Layers.Length && (layer < 0 || i == layer); i++)
            if (currentPlayer.Layers[i].Plan.Find(hash) is { } state)
                return new(currentPlayer.Layers[i], state);
        string description = name is null ? $"with the hash {hash}" : $"\"{name}\"";
        Debug.LogWarning($"{controller} has no state {description}{(layer < 0 ? "" : $" in layer {layer}")}", this);
        return null;
    }

    readonly record struct Target(LayerPlayer Layer, StatePlan State)
    {
        public void Jump() => Layer.Jump(State);

        public void Jump(double time) => Layer.Jump(State, ToValidTime(time));

        public void JumpToSeconds(double seconds)
        {
            Layer.Jump(State, 0);
            Layer.Current!.Time = ToValidTime(seconds / Layer.Current.Length);
        }

        public void Fade(double duration, double time, bool isInLengths) =>
            Layer.Fade(State, ToValidTime(time), duration, isInLengths);

        static double ToValidTime(double time) => double.IsFinite(time) ? Math.Max(time, 0) : 0;
    }
}

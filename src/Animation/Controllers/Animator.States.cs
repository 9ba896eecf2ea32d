using Engine.Animation;

namespace Engine;

// What the layers play. States go by their names, their full names ("Base Layer.Combat.Hit") or the hashes of these. One that the
// layer lacks is a warning and changes nothing.
public sealed partial class Animator
{
    public int layerCount => Player?.Layers.Length ?? 0;

    public string GetLayerName(int layer) => LayerAt(layer)?.Plan.Layer.name ?? "";

    /// <summary>-1 when there is none of that name.</summary>
    public int GetLayerIndex(string name) => Array.FindIndex(Player?.Layers ?? [], layer => layer.Plan.Layer.name == name);

    public float GetLayerWeight(int layer) => LayerAt(layer)?.Weight ?? 0f;

    /// <summary>How much of a layer shows, from 0 to 1.</summary>
    public void SetLayerWeight(int layer, float weight)
    {
        if (LayerAt(layer) is not { } found)
            return;
        found.Weight = Math.Clamp(weight, 0f, 1f);
        Player!.Version++;
    }

    public bool HasState(int layer, string state) => HasState(layer, StringToHash(state));

    public bool HasState(int layer, int state) =>
        Player is { } running && (uint)layer < (uint)running.Layers.Length && running.Layers[layer].Plan.Find(state) is not null;

    /// <summary>Goes over to a state at once. One that plays already goes on.</summary>
    /// <param name="layer">-1 for the first that has the state.</param>
    public void Play(string state, int layer = -1) => Find(StringToHash(state), layer, state)?.Jump();

    public void Play(int state, int layer = -1) => Find(state, layer)?.Jump();

    /// <summary>Plays a state from a place in its motion, 0 to 1. With 1 it stands in its last pose.</summary>
    public void Play(string state, int layer, float normalizedTime) =>
        Find(StringToHash(state), layer, state)?.Jump(normalizedTime);

    public void Play(int state, int layer, float normalizedTime) => Find(state, layer)?.Jump(normalizedTime);

    /// <summary>Plays a state from so many seconds on.</summary>
    public void PlayInFixedTime(string state, int layer, float time) =>
        Find(StringToHash(state), layer, state)?.JumpToSecond(time);

    public void PlayInFixedTime(int state, int layer, float time) => Find(state, layer)?.JumpToSecond(time);

    /// <summary>Lets a state fade in over a share of its own length. It begins at a place in its motion, 0 to 1.</summary>
    public void CrossFade(string state, float duration, int layer = -1, float normalizedTime = 0f) =>
        Find(StringToHash(state), layer, state)?.Fade(duration, normalizedTime, inLengths: true);

    public void CrossFade(int state, float duration, int layer = -1, float normalizedTime = 0f) =>
        Find(state, layer)?.Fade(duration, normalizedTime, inLengths: true);

    /// <summary>Lets a state fade in over so many seconds. It begins at a place in its motion, 0 to 1.</summary>
    public void CrossFadeInFixedTime(string state, float seconds, int layer = -1, float normalizedTime = 0f) =>
        Find(StringToHash(state), layer, state)?.Fade(seconds, normalizedTime, inLengths: false);

    public void CrossFadeInFixedTime(int state, float seconds, int layer = -1, float normalizedTime = 0f) =>
        Find(state, layer)?.Fade(seconds, normalizedTime, inLengths: false);

    /// <summary>The state that plays; while another one fades in, the one that is left.</summary>
    public AnimatorStateInfo GetCurrentState(int layer) => LayerAt(layer)?.Current?.Info ?? default;

    /// <summary>The state that fades in; the default when there is none.</summary>
    public AnimatorStateInfo GetNextState(int layer) => LayerAt(layer)?.Next?.Info ?? default;

    public bool IsInTransition(int layer) => LayerAt(layer)?.Next is not null;

    /// <summary>The layer whose clip or state calls somebody right now, also when that has been left since; -1 when none does.</summary>
    [NoVAzaviz]
    public int callingLayer => player?.Happenings.Told?.Index ?? -1;

    /// <summary>The clips that the playing state has a use for right now.</summary>
    public AnimationClip[] GetCurrentClips(int layer) => LayerAt(layer) is { } found ? found.ClipsOf(found.Current) : [];

    /// <summary>The clips of the state that fades in; none when there is none.</summary>
    public AnimationClip[] GetNextClips(int layer) => LayerAt(layer) is { } found ? found.ClipsOf(found.Next) : [];

    /// <summary>This animator's copies of the behaviours of a type, in the order in which the controller has them.</summary>
    public StateBehaviour[] GetBehaviours(Type type) => [.. (Player?.Behaviours ?? []).Where(type.IsInstanceOfType)];

    public T[] GetBehaviours<T>()
        where T : StateBehaviour => [.. (Player?.Behaviours ?? []).OfType<T>()];

    LayerPlayer? LayerAt(int layer)
    {
        if (Player is not { } running)
            return null;
        if ((uint)layer < (uint)running.Layers.Length)
            return running.Layers[layer];
        Debug.LogWarning($"{controller} has no layer {layer}", this);
        return null;
    }

    /// <summary>A state in its layer; null, with a warning, when there is none.</summary>
    Target? Find(int hash, int layer, string? name = null)
    {
        if (Player is not { } running)
            return null;
        for (int i = Math.Max(layer, 0); i < running.Layers.Length && (layer < 0 || i == layer); i++)
            if (running.Layers[i].Plan.Find(hash) is { } state)
                return new(running.Layers[i], state);
        string asked = name is null ? $"with the hash {hash}" : $"\"{name}\"";
        Debug.LogWarning($"{controller} has no state {asked}{(layer < 0 ? "" : $" in layer {layer}")}", this);
        return null;
    }

    readonly record struct Target(LayerPlayer Layer, StatePlan State)
    {
        public void Jump() => Layer.Jump(State);

        public void Jump(double time) => Layer.Jump(State, Usable(time));

        public void JumpToSecond(double seconds)
        {
            Layer.Jump(State, 0);
            Layer.Current!.Time = Usable(seconds / Layer.Current.Length);
        }

        public void Fade(double duration, double time, bool inLengths) => Layer.Fade(State, Usable(time), duration, inLengths);

        static double Usable(double time) => double.IsFinite(time) ? Math.Max(time, 0) : 0;
    }
}

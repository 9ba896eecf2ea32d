using Engine.Animation;

namespace Engine;

// The parameters of the controller, accessed by name or hash. A warning is logged if a parameter does not exist.
public sealed partial class Animator
{
    public AnimatorParameter[] parameters => Player?.Parameters ?? [];

    public int GetInteger(string name) => (int)Get(StringToHash(name), AnimatorParameterKind.Int, name);

    public int GetInteger(int hash) => (int)Get(hash, AnimatorParameterKind.Int);

    public void SetInteger(string name, int value) => Set(StringToHash(name), AnimatorParameterKind.Int, value, name);

    public void SetInteger(int hash, int value) => Set(hash, AnimatorParameterKind.Int, value);

    public float GetFloat(string name) => (float)Get(StringToHash(name), AnimatorParameterKind.Float, name);

    public float GetFloat(int hash) => (float)Get(hash, AnimatorParameterKind.Float);

    public void SetFloat(string name, float value) => Set(StringToHash(name), AnimatorParameterKind.Float, value, name);

    public void SetFloat(int hash, float value) => Set(hash, AnimatorParameterKind.Float, value);

    public bool GetBool(string name) => Get(StringToHash(name), AnimatorParameterKind.Bool, name) != 0;

    public bool GetBool(int hash) => Get(hash, AnimatorParameterKind.Bool) != 0;

    public void SetBool(string name, bool value) => Set(StringToHash(name), AnimatorParameterKind.Bool, value ? 1 : 0, name);

    public void SetBool(int hash, bool value) => Set(hash, AnimatorParameterKind.Bool, value ? 1 : 0);

    /// <summary>Sets a trigger. It remains set until a transition uses it.</summary>
    public void SetTrigger(string name) => Set(StringToHash(name), AnimatorParameterKind.Trigger, 1, name);

    public void SetTrigger(int hash) => Set(hash, AnimatorParameterKind.Trigger, 1);

    public void ResetTrigger(string name) => Set(StringToHash(name), AnimatorParameterKind.Trigger, 0, name);

    public void ResetTrigger(int hash) => Set(hash, AnimatorParameterKind.Trigger, 0);

    double Get(int hash, AnimatorParameterKind kind, string? name = null) =>
        Player is { } running && PlaceOf(running, hash, kind, name) is >= 0 and var place ? running.Values[place] : 0;

    void Set(int hash, AnimatorParameterKind kind, double value, string? name = null)
    {
        if (Player is { } running && PlaceOf(running, hash, kind, name) is >= 0 and var place)
            running.Set(place, value);
    }

    int PlaceOf(ControllerPlayer running, int hash, AnimatorParameterKind kind, string? name)
    {
        int place = running.ParameterOf(hash);
        if (place >= 0 && running.KindOf(place) == kind)
            return place;
        string asked = name is null ? $"with the hash {hash}" : $"\"{name}\"";
        Debug.LogWarning($"{controller} has no parameter {asked} of the kind {kind}", this);
        return -1;
    }
}

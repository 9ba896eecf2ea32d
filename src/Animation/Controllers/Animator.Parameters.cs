/*
 * Reads and writes the controller's parameter values, which the current player holds as doubles
 * whatever their kind. The overloads with a name hash it and pass the name along only for the
 * warning text. Both paths then meet in GetValue or SetValue, which resolve the hash to an index
 * through FindParameter. Without a controller that can run, reads give 0, false or an empty array
 * and writes are dropped, with no warning.
 */
using Engine.Animation;

namespace Engine;

// The parameters of the controller, accessed by name or hash. A warning is logged if a parameter does not exist.
public sealed partial class Animator
{
    public AnimatorParameter[] parameters => Player?.Parameters ?? [];

    /// <summary>
    /// The cast loses nothing, because a double holds each 32-bit integer exactly.
    /// </summary>
    public int GetInteger(string name) => (int)GetValue(StringToHash(name), AnimatorParameterKind.Int, name);

    public int GetInteger(int hash) => (int)GetValue(hash, AnimatorParameterKind.Int);

    public void SetInteger(string name, int value) => SetValue(StringToHash(name), AnimatorParameterKind.Int, value, name);

    public void SetInteger(int hash, int value) => SetValue(hash, AnimatorParameterKind.Int, value);

    public float GetFloat(string name) => (float)GetValue(StringToHash(name), AnimatorParameterKind.Float, name);

    public float GetFloat(int hash) => (float)GetValue(hash, AnimatorParameterKind.Float);

    public void SetFloat(string name, float value) => SetValue(StringToHash(name), AnimatorParameterKind.Float, value, name);

    public void SetFloat(int hash, float value) => SetValue(hash, AnimatorParameterKind.Float, value);

    public bool GetBool(string name) => GetValue(StringToHash(name), AnimatorParameterKind.Bool, name) != 0;

    public bool GetBool(int hash) => GetValue(hash, AnimatorParameterKind.Bool) != 0;

    /// <summary>
    /// A bool is stored as 1 or 0, and GetBool treats a value other than 0 as true.
    /// </summary>
    public void SetBool(string name, bool value) => SetValue(StringToHash(name), AnimatorParameterKind.Bool, value ? 1 : 0, name);

    public void SetBool(int hash, bool value) => SetValue(hash, AnimatorParameterKind.Bool, value ? 1 : 0);

    /// <summary>
    /// Sets a trigger. It remains set until a transition uses it or <see cref="ResetTrigger(string)"/> is called.
    /// </summary>
    public void SetTrigger(string name) => SetValue(StringToHash(name), AnimatorParameterKind.Trigger, 1, name);

    public void SetTrigger(int hash) => SetValue(hash, AnimatorParameterKind.Trigger, 1);

    public void ResetTrigger(string name) => SetValue(StringToHash(name), AnimatorParameterKind.Trigger, 0, name);

    public void ResetTrigger(int hash) => SetValue(hash, AnimatorParameterKind.Trigger, 0);

    /// <summary>
    /// Reading Player can create the player or perform a pending restart, so even a getter may have
    /// side effects. An index of -1 fails the pattern and gives 0.
    /// </summary>
    double GetValue(int hash, AnimatorParameterKind kind, string? name = null) =>
        Player is { } currentPlayer && FindParameter(currentPlayer, hash, kind, name) is >= 0 and var index
            ? currentPlayer.Values[index]
            : 0;

    void SetValue(int hash, AnimatorParameterKind kind, double value, string? name = null)
    {
        if (Player is { } currentPlayer && FindParameter(currentPlayer, hash, kind, name) is >= 0 and var index)
            currentPlayer.Set(index, value);
    }

    int FindParameter(ControllerPlayer currentPlayer, int hash, AnimatorParameterKind kind, string? name)
    {
        int index = currentPlayer.FindParameter(hash);
        // The kind must match exactly, with no conversion: GetFloat on an Int parameter logs the
        // warning and returns 0, and GetBool on a Trigger returns false.
        if (index >= 0 && currentPlayer.GetKind(index) == kind)
            return index;
        string description = name is null ? $"with the hash {hash}" : $"\"{name}\"";
        Debug.LogWarning($"{controller} has no parameter {description} of the kind {kind}", this);
        return -1;
    }
}

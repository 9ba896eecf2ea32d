using Engine;
using Interpreter.Binding;

namespace VoskEngine;

/// <summary>Is told the scene object of an effect, or null when it could not be loaded.</summary>
public delegate void OnAssetFinishCallbackCS(object? result);

/// <summary>Makes the effects that the game itself asks for. There are none yet.</summary>
public sealed class EffectManager : MonoSingleton<EffectManager>
{
    public static EffectManager GetInstance() => Instance;

    /// <summary>Answers the number of the effect.</summary>
    /// <param name="effectId">-1 for the next number.</param>
    public int CreateEffectCS(
        string effectPath,
        OnAssetFinishCallbackCS? callback,
        PyObject? callbackDestroy,
        int effectId,
        bool isLineEffect
    ) => 0;
}

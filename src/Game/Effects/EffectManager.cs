using Ambrix.AssetBundles;
using Engine;
using Interpreter.Binding;
using NimbraRenderer;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Makes the effects that the game itself asks for, and takes them away when they have ended. Each has a number from the moment it is
/// asked for; it comes into the scene when its template has been loaded. Effects that loop and lines stay until they are destroyed,
/// those of whoever goes away end with him. Scripts have their own: <see cref="EffectObject"/>.
/// </summary>
public sealed partial class EffectManager : MonoSingleton<EffectManager>
{
    const string Untagged = "Untagged";
    const string EffectTag = "Effect";

    int _effectId;

    /// <summary>The loads that are still wanted, by the numbers of their effects.</summary>
    readonly Dictionary<int, object> loading = [];
    readonly Dictionary<int, EffectUnit> _dictEffect = [];

    /// <summary>Those who wait for an effect; they are told with the next update.</summary>
    readonly List<(OnAssetFinishCallbackCS Callback, SceneObject Effect)> callbackList = [];

    public static EffectManager GetInstance() => Instance;

    /// <inheritdoc cref="CutinAsset.LerpFadeAlpha"/>
    public static void CutinAlphaLerp(float dt, float dst, float src) => CutinAsset.LerpFadeAlpha(dt, dst, src);

    public override void OnDestroy() => Clear();

    public int GenerateEffectId() => ++_effectId;

    /// <summary>Answers the number of the effect, with which the callbacks are called too.</summary>
    /// <param name="direction">Where it looks; zero for no turn.</param>
    public int CreateEffect(
        string effectPath,
        Vector3 position,
        Vector3 direction,
        PyObject? callback,
        PyObject? callbackDestroy,
        bool isLineEffect
    )
    {
        int id = GenerateEffectId();
        Load(effectPath, id, op => OnEffectLoaded(op, id, position, direction, callback, callbackDestroy, isLineEffect));
        return id;
    }

    /// <inheritdoc cref="CreateEffect"/>
    public int CreateBulletffect(
        string effectPath,
        Vector3 position,
        Vector3 direction,
        PyObject? callback,
        PyObject? callbackDestroy
    ) => CreateEffect(effectPath, position, direction, callback, callbackDestroy, isLineEffect: false);

    /// <summary>Answers the number of the effect.</summary>
    /// <param name="callback">Is handed the scene object of the effect, which stands at the origin until then.</param>
    /// <param name="effectId">-1 for the next number. An effect that has the number already gives way.</param>
    public int CreateEffectCS(
        string effectPath,
        OnAssetFinishCallbackCS? callback,
        PyObject? callbackDestroy,
        int effectId,
        bool isLineEffect
    )
    {
        int id = effectId == -1 ? GenerateEffectId() : effectId;
        Load(
            effectPath,
            id,
            op =>
            {
                SceneObject? effect = OnEffectLoaded(op, id, default, default, null, callbackDestroy, isLineEffect);
                if (callback is not null && effect is not null)
                    callbackList.Add((callback, effect));
            }
        );
        return id;
    }

    /// <summary>Brings a loaded effect into the scene; null when that fails.</summary>
    /// <param name="obj">The <see cref="AssetOperationHandle"/> of its template, which is released when the effect ends.</param>
    public SceneObject? OnEffectLoaded(
        object? obj,
        int effectId,
        Vector3 position,
        Vector3 direction,
        PyObject? callback,
        PyObject? callbackDestroy,
        bool isLineEffect
    )
    {
        var op = obj as AssetOperationHandle;
        if (op?.AssetObject is not SceneObject template)
        {
            Debug.LogError($"OnEffectLoaded go is null, obj is {obj}");
            op?.Release();
            return null;
        }
        if (effectId > _effectId)
        {
            Debug.LogError($"OnEffectLoaded effectId({effectId}) large than _effectId({_effectId})");
            op.Release();
            return null;
        }
        SceneObject effect;
        try
        {
            effect = Instantiate(template, position, Quaternion.LookRotation(direction));
        }
        catch (Exception fault)
        {
            Debug.LogError($"OnEffectLoaded Instantiate gameobject({template}) failed");
            Debug.LogException(fault);
            op.Release();
            return null;
        }
        if (effect.tag == Untagged)
            effect.tag = EffectTag;
        DestroyEffectById(effectId);
        var unit = new EffectUnit(effect, effectId, isLineEffect, callbackDestroy) { prefab_op = op };
        _dictEffect[effectId] = unit;
        Watch(unit);
        callback?.PyObjectCall(effectId);
        return effect;
    }

    /// <summary>Loads a template for an effect that may be destroyed before it is there.</summary>
    void Load(string path, int id, OnAssetFinishCallbackCS loaded)
    {
        var wanted = new object();
        loading[id] = wanted;
        GameObjectLoader.LoadCS(path, loaded, () => loading.GetValueOrDefault(id) == wanted && loading.Remove(id));
    }
}

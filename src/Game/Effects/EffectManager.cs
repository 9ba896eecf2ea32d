using Ambrix.AssetBundles;
using Engine;
using Interpreter.Binding;
using NimbraRenderer;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Creates the effects that the game itself requests, and destroys them when they have ended. Each effect gets an ID when it is
/// requested, and is added to the scene when its template is loaded. Looping effects and line effects remain until they are
/// destroyed. Effects that are attached to an object are destroyed with it. Scripts use <see cref="EffectObject"/> for their
/// effects.
/// </summary>
/// <remarks>
/// Some public methods have no caller and are not available to scripts. They belong to the published interface and must not be
/// removed.
/// </remarks>
public sealed partial class EffectManager : MonoSingleton<EffectManager>
{
    const string Untagged = "Untagged";
    const string EffectTag = "Effect";

    int lastEffectId;

    /// <summary>
    /// The requested effects that are still loading. The key is the effect's ID; the value identifies the request.
    /// </summary>
    readonly Dictionary<int, object> pendingRequests = [];
    readonly Dictionary<int, EffectUnit> effects = [];

    /// <summary>The callbacks for loaded effects, which are called in the next update.</summary>
    readonly List<(OnAssetFinishCallbackCS Callback, SceneObject Effect)> callbackList = [];

    public static EffectManager GetInstance() => Instance;

    /// <inheritdoc cref="CutinAsset.LerpFadeAlpha"/>
    public static void CutinAlphaLerp(float dt, float dst, float src) => CutinAsset.LerpFadeAlpha(dt, dst, src);

    public override void OnDestroy() => Clear();

    public int GenerateEffectId() => ++lastEffectId;

    /// <summary>Creates an effect and returns its ID, which is also passed to the callbacks.</summary>
    /// <param name="direction">The direction in which the effect faces, or zero for no rotation.</param>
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

    /// <summary>Creates an effect and returns its ID.</summary>
    /// <param name="callback">
    /// A function that receives the scene object of the effect. Until then, the effect is at the origin.
    /// </param>
    /// <param name="effectId">
    /// An ID from <see cref="GenerateEffectId"/>, or -1 for a new ID. An existing effect with this ID is destroyed when the new
    /// effect is loaded.
    /// </param>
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

    /// <summary>Adds a loaded effect to the scene. Returns null if this fails.</summary>
    /// <param name="obj">The <see cref="AssetOperationHandle"/> of the template. It is released when the effect ends.</param>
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
        if (effectId > lastEffectId)
        {
            Debug.LogError($"OnEffectLoaded effectId({effectId}) large than _effectId({lastEffectId})");
            op.Release();
            return null;
        }
        SceneObject effect;
        try
        {
            effect = Instantiate(template, position, Quaternion.LookRotation(direction));
        }
        catch (Exception exception)
        {
            Debug.LogError($"OnEffectLoaded Instantiate gameobject({template}) failed");
            Debug.LogException(exception);
            op.Release();
            return null;
        }
        if (effect.tag == Untagged)
            effect.tag = EffectTag;
        DestroyEffectById(effectId);
        var unit = new EffectUnit(effect, effectId, isLineEffect, callbackDestroy) { prefab_op = op };
        effects[effectId] = unit;
        MonitorEnd(unit);
        callback?.PyObjectCall(effectId);
        return effect;
    }

    /// <summary>Loads a template. The callback is not called if the effect was destroyed in the meantime.</summary>
    void Load(string path, int id, OnAssetFinishCallbackCS callback)
    {
        var request = new object();
        pendingRequests[id] = request;
        GameObjectLoader.LoadCS(
            path,
            callback,
            () => pendingRequests.GetValueOrDefault(id) == request && pendingRequests.Remove(id)
        );
    }
}

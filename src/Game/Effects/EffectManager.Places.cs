using Engine;
using Interpreter.Binding;
using ScriptHost;
using VoskPallad;

namespace VoskEngine;

// Effects that come to a place of their own. Each answers its number, with which the callbacks are called too.
public sealed partial class EffectManager
{
    /// <summary>Lines that were not made as such do not grow and shrink.</summary>
    const float AtOnce = 100000f;

    /// <summary>Draws an effect between two ends, which it follows.</summary>
    public int CreateLineEffect(
        string effectPath,
        Transform? start,
        Transform? end,
        PyObject? callback,
        PyObject? callbackDestroy
    ) => CreateLine(effectPath, ConnectType.T2T, start, end, callback, callbackDestroy);

    /// <inheritdoc cref="CreateLineEffect(string, Transform, Transform, PyObject, PyObject)"/>
    public int CreateLineEffect(
        string effectPath,
        Vector3 start,
        Transform? end,
        PyObject? callback,
        PyObject? callbackDestroy
    ) => CreateLine(effectPath, ConnectType.V2T, start, end, callback, callbackDestroy);

    /// <inheritdoc cref="CreateLineEffect(string, Transform, Transform, PyObject, PyObject)"/>
    public int CreateLineEffect(
        string effectPath,
        Transform? start,
        Vector3 end,
        PyObject? callback,
        PyObject? callbackDestroy
    ) => CreateLine(effectPath, ConnectType.T2V, start, end, callback, callbackDestroy);

    /// <inheritdoc cref="CreateLineEffect(string, Transform, Transform, PyObject, PyObject)"/>
    public int CreateLineEffect(string effectPath, Vector3 start, Vector3 end, PyObject? callback, PyObject? callbackDestroy) =>
        CreateLine(effectPath, ConnectType.V2V, start, end, callback, callbackDestroy);

    /// <summary>An effect that the main camera carries along, or the first camera if there is no main one.</summary>
    public int CreateCameraEffect(string effectPath, PyObject? callback, PyObject? callbackDestroy) =>
        Create(
            effectPath,
            callbackDestroy,
            isLineEffect: false,
            (effect, id) =>
            {
                if ((Camera.main ?? SceneObject.FindComponent<Camera>()) is not { } camera)
                    return;
                effect.transform.SetParent(camera.transform, worldPositionStays: false);
                callback?.PyObjectCall(id);
            }
        );

    public int CreateLocEffect(
        string effectPath,
        Vector3 position,
        Vector3 targetDir,
        PyObject? callback,
        PyObject? callbackDestroy
    ) =>
        Create(
            effectPath,
            callbackDestroy,
            isLineEffect: false,
            (effect, id) =>
            {
                effect.transform.SetPositionAndRotation(position, Quaternion.LookRotation(targetDir));
                callback?.PyObjectCall(id);
            }
        );

    /// <summary>An effect at a bone of a model; at the origin if there is no such bone.</summary>
    /// <param name="noRotate">It goes along with the bone, but does not turn with it.</param>
    public int CreateBindEffect(
        string effectPath,
        SceneObject? unit,
        string boneName,
        bool noRotate,
        PyObject? callback,
        PyObject? callbackDestroy
    ) =>
        Create(
            effectPath,
            callbackDestroy,
            isLineEffect: false,
            (effect, id) =>
            {
                if (!unit.Exists())
                {
                    DestroyEffectById(id);
                    return;
                }
                if (unit.GetBoneTransform(boneName) is { } bone)
                    if (noRotate)
                        effect.AddComponent<PositionBindHelper>().SetBindData(bone, (int)BindType.Position);
                    else
                        effect.transform.SetParent(bone, worldPositionStays: false);
                callback?.PyObjectCall(id);
            }
        );

    /// <summary>Gives a line effect its ends.</summary>
    /// <param name="obj">Its scene object.</param>
    /// <param name="start">A transform or a position, as the type says.</param>
    /// <param name="end">A transform or a position, as the type says.</param>
    /// <param name="callbackDestroy">Does not matter.</param>
    public void OnLineEffectLoaded(
        object? obj,
        int effectId,
        ConnectType connectType,
        object? start,
        object? end,
        PyObject? callback,
        PyObject? callbackDestroy
    )
    {
        var effect = (SceneObject)obj!;
        if (effect.GetComponent<LineEffectHelper>() is not { } line)
        {
            line = effect.AddComponent<LineEffectHelper>();
            line.fadeSpeed = AtOnce;
        }
        if (connectType.FollowsStart())
            line.startTransform = (Transform?)start;
        else
            line.startPosition = (Vector3)start!;
        if (connectType.FollowsEnd())
            line.endTransform = (Transform?)end;
        else
            line.endPosition = (Vector3)end!;
        line.connectType = connectType;
        callback?.PyObjectCall(effectId);
    }

    int CreateLine(
        string path,
        ConnectType connectType,
        object? start,
        object? end,
        PyObject? callback,
        PyObject? callbackDestroy
    ) =>
        Create(
            path,
            callbackDestroy,
            isLineEffect: true,
            (effect, id) => OnLineEffectLoaded(effect, id, connectType, start, end, callback, callbackDestroy)
        );

    int Create(string path, PyObject? callbackDestroy, bool isLineEffect, Action<SceneObject, int> place)
    {
        int id = GenerateEffectId();
        return CreateEffectCS(path, Place, callbackDestroy, id, isLineEffect);

        void Place(object? effect)
        {
            // Somebody may have destroyed it since, and it only fades away.
            if (GetEffectById(id) is { } wanted && wanted == effect)
                place(wanted, id);
        }
    }
}

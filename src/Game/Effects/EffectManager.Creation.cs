using Engine;
using Interpreter.Binding;
using ScriptHost;
using VoskPallad;

namespace VoskEngine;

// Effects that are placed when they are loaded. Each method returns the ID of the effect, which is also passed to the callbacks.
public sealed partial class EffectManager
{
    /// <summary>
    /// The fade speed of effects without a <see cref="LineEffectHelper"/>. It is so high that the line appears and disappears
    /// immediately.
    /// </summary>
    const float InstantFadeSpeed = 100000f;

    /// <summary>Creates an effect that connects two points. If a point is given as a transform, the effect follows it.</summary>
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

    /// <summary>
    /// Creates an effect that is attached to the main camera, or to the first camera if there is no main camera.
    /// </summary>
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

    /// <summary>Creates an effect at a bone of a model, or at the origin if the bone does not exist.</summary>
    /// <param name="noRotate">Whether the effect follows only the position of the bone, not its rotation.</param>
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

    /// <summary>Sets the two ends of a line effect.</summary>
    /// <param name="obj">The scene object of the effect.</param>
    /// <param name="start">A transform or a position, depending on <paramref name="connectType"/>.</param>
    /// <param name="end">A transform or a position, depending on <paramref name="connectType"/>.</param>
    /// <param name="callbackDestroy">Not used.</param>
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
            line.fadeSpeed = InstantFadeSpeed;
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

    int Create(string path, PyObject? callbackDestroy, bool isLineEffect, Action<SceneObject, int> initialize)
    {
        int id = GenerateEffectId();
        return CreateEffectCS(path, OnLoaded, callbackDestroy, id, isLineEffect);

        void OnLoaded(object? effect)
        {
            // The effect may have been destroyed since it was loaded, and may only be fading out.
            if (GetEffectById(id) is { } current && current == effect)
                initialize(current, id);
        }
    }
}

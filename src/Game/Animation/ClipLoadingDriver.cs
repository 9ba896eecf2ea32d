using Ambrix;
using Ambrix.AssetBundles;
using Engine;
using Interpreter.Binding;
using ScriptHost;
using VoskPallad;

namespace VoskEngine;

/// <summary>
/// The base class for components that control a model through its <see cref="Animator"/>. The model gets a copy of a shared
/// template controller, and scripts specify clips that replace the clips of the template. The template and the clips are loaded
/// asynchronously and are applied together.
/// </summary>
public abstract class ClipLoadingDriver : Component
{
    /// <summary>
    /// Gets or sets the animator that the component controls. Scripts often set up a model before they activate it, so the
    /// animator is searched for on first use.
    /// </summary>
    public Animator? animator
    {
        get => field ??= GetComponent<Animator>();
        set;
    }

    /// <summary>The clips that the model plays instead of the controller's clips.</summary>
    [NotStored]
    public AnimationClipOverrides? clipOverrides;

    /// <summary>The asset paths of the replacement clips, by the names of the clips that they replace.</summary>
    readonly Dictionary<string, string> overrideAnims = [];
    readonly Dictionary<string, AssetLoad> animClipHandles = [];

    /// <summary>The load operation of the template controller.</summary>
    AssetLoad? curControllerHandle;

    /// <summary>A copy of the template controller with the model's clips.</summary>
    AnimatorOverrideController? overrideController;

    /// <summary>
    /// The load operations of complete controllers, which already contain their clips, in the order of the requests.
    /// </summary>
    readonly List<AssetLoad> completeControllerLoads = [];

    /// <summary>The number of controller requests so far, for templates and for complete controllers.</summary>
    int requestCount;

    int lastTemplateRequest;

    /// <summary>
    /// The number of the request whose controller is in use. An older request never replaces a newer controller.
    /// </summary>
    int activeRequest;

    /// <summary>Whether all requested clips are loaded.</summary>
    private protected bool allAnimLoaded;

    /// <summary>The callbacks that wait until all requested assets are applied, in the order of the calls.</summary>
    private protected readonly Queue<PyObject> loadCallbacks = [];

    /// <summary>Loads a requested clip. Called by <see cref="AnimLoadingManager"/>.</summary>
    public abstract void CustomAnimOverride(string animPath);

    /// <summary>Applies the controller to the model if the template and all clips are loaded.</summary>
    public abstract void CheckAnimLoaded();

    private protected abstract void OnAnimClipLoaded(string animPath, AssetOperationHandle op);
    private protected abstract void OnLoadTemplate(AssetOperationHandle op);
    private protected abstract void CallLoadCallback();
    private protected abstract void ClearLoadedAnimator();

    /// <summary>
    /// Releases all assets, even if the model was never active. Also releases the callbacks, because script functions often
    /// reference the model and would keep it in memory.
    /// </summary>
    protected override void DestroyCore()
    {
        base.DestroyCore();
        ReleaseAll();
        loadCallbacks.Clear();
    }

    /// <summary>Loads the template controller and those clips that the model does not have yet.</summary>
    private protected void LoadTemplateAndClips(string template, string[] stateList, string[] animList, PyObject? func)
    {
        if (animList.Length < stateList.Length)
            throw new ArgumentException($"Too few animation clips: {animList.Length} for {stateList.Length} states.");
        lastTemplateRequest = ++requestCount;
        animator = GetComponent<Animator>();
        if (func is not null)
            loadCallbacks.Enqueue(func);
        for (int i = 0; i < stateList.Length; i++)
        {
            string path = AssetSystem.GetAssetRealPatah(animList[i]);
            if (overrideAnims.GetValueOrDefault(stateList[i]) == path)
                continue;
            allAnimLoaded = false;
            overrideAnims[stateList[i]] = path;
            AnimLoadingManager.AddLoadingAnim(path, this);
        }
        if (curControllerHandle is null)
        {
            curControllerHandle = new(template, typeof(AnimatorControllerBase));
            curControllerHandle.OnCompleted(OnLoadTemplate);
        }
        else if (allAnimLoaded && overrideController.Exists())
        {
            if (animator!.controller == overrideController)
            {
                activeRequest = lastTemplateRequest;
                CallLoadCallback();
            }
            else
                CheckAnimLoaded();
        }
    }

    private protected void LoadClip(string path, string errorPrefix)
    {
        if (!this.Exists() || !overrideAnims.ContainsValue(path))
            return;
        try
        {
            if (!animClipHandles.TryGetValue(path, out AssetLoad? load))
                animClipHandles[path] = load = new(path, typeof(AnimationClip));
            load.OnCompleted(op => OnAnimClipLoaded(path, op));
        }
        catch (Exception e)
        {
            foreach (string state in DiscardClip(path))
                XLog.Info(errorPrefix + state);
            XLog.Error($"{e.Message}\n{e.StackTrace}");
            if (!allAnimLoaded)
                CheckAnimLoaded();
        }
    }

    private protected void HandleClipLoaded(string path)
    {
        if (allAnimLoaded || !overrideAnims.ContainsValue(path))
            return;
        if (animClipHandles.GetValueOrDefault(path)?.Asset is null)
        {
            XLog.Info("OnAnimClipLoaded can not load anim, path=" + path);
            DiscardClip(path);
        }
        CheckAnimLoaded();
    }

    private protected void HandleTemplateLoaded(AssetOperationHandle op)
    {
        if (op.IsOk && op.KeepAsset() is AnimatorControllerBase template)
        {
            overrideController = new(template) { name = name };
            CheckAnimLoaded();
            return;
        }
        ClearLoadedAnimator();
        CallLoadCallback();
    }

    /// <summary>Applies the loaded clips to the controller. Returns false if the template or a clip is not loaded yet.</summary>
    /// <param name="message">The log message for a completed load.</param>
    private protected bool TryApplyClips(string message)
    {
        if (!overrideController.Exists())
            return false;
        // The existing overrides may belong to another controller.
        AnimationClipOverrides clips =
            clipOverrides is not null && animator!.controller == overrideController ? clipOverrides : new(overrideController);
        foreach (var entry in overrideAnims)
        {
            if (!animClipHandles.TryGetValue(entry.Value, out AssetLoad? load) || !load.IsDone)
                return allAnimLoaded = false;
            if (load.Asset is AnimationClip clip)
                clips.SetAnimationClip(entry.Key, clip);
            else
                XLog.Warn($"OnAnimClipLoaded, handle missing: {entry}");
        }
        XLog.Info(message);
        allAnimLoaded = true;
        overrideController.ApplyOverrides(clips.Pairs);
        if (activeRequest > lastTemplateRequest)
            return true;
        (activeRequest, clipOverrides) = (lastTemplateRequest, clips);
        animator!.controller = overrideController;
        animator.applyRootMotion = false;
        return true;
    }

    /// <summary>
    /// Loads a complete controller, which already contains its clips. If several are requested, the last request counts,
    /// regardless of the order in which the loads finish.
    /// </summary>
    private protected void LoadCompleteController(string path, PyObject? func, Action<Engine.Object?, PyObject?> apply)
    {
        int request = ++requestCount;
        var load = new AssetLoad(path, typeof(AnimatorControllerBase));
        completeControllerLoads.Add(load);
        load.OnCompleted(op =>
        {
            int index = completeControllerLoads.IndexOf(load);
            if (!op.IsOk)
            {
                ReleaseControllers(index, 1);
                XLog.Info("can not load controller, path=" + path);
            }
            else if (activeRequest > request)
            {
                ReleaseControllers(index, 1);
                func?.PyObjectCall();
            }
            else
            {
                for (int i = index - 1; i >= 0; i--)
                    if (completeControllerLoads[i].IsDone)
                        ReleaseControllers(i, 1);
                activeRequest = request;
                apply(op.KeepAsset(), func);
            }
        });
    }

    /// <summary>Releases all loaded assets and discards all requests.</summary>
    private protected void ReleaseAll()
    {
        curControllerHandle?.Release();
        curControllerHandle = null;
        ReleaseControllers(0, completeControllerLoads.Count);
        foreach (AssetLoad load in animClipHandles.Values)
            load.Release();
        animClipHandles.Clear();
        overrideAnims.Clear();
        // Do not destroy the controller: copies of the model may use it as well.
        if (animator.Exists() && animator.controller == overrideController)
            animator.controller = null;
        overrideController = null;
        clipOverrides = null;
        allAnimLoaded = true;
    }

    private protected void RunLoadCallbacks()
    {
        if (loadCallbacks.Count == 0)
            XLog.Info("Animator load error.");
        while (loadCallbacks.TryDequeue(out PyObject? callback))
            callback.PyObjectCall();
    }

    private protected void Play(string state, int layer, float time, float speed, bool isNormalized)
    {
        if (isNormalized)
            animator!.Play(state, layer, time);
        else
            animator!.PlayInFixedTime(state, layer, time);
        animator.speed = speed;
    }

    /// <summary>
    /// Attaches an effect that was started by a clip. The effect uses the speed and the time mode of the model's animator.
    /// </summary>
    /// <param name="parts">
    /// The parts of the effect command: the effect's path and optionally a bone name or "Camera". By default, the effect is
    /// attached to the model's root.
    /// </param>
    private protected void AttachEffect(SceneObject effect, string[] parts, Func<string, Transform?> findBone)
    {
        Transform? parent =
            parts.Length == 1 ? null
            : parts[1] == "Camera" ? Camera.main?.transform
            : findBone(parts[1]);
        effect.transform.SetParent(parent ?? transform, worldPositionStays: false);
        // Cameras that only draw the model's layer, such as the camera of a cut-in, must also draw the effects.
        if (sceneObject.layer != 0)
            effect.SetLayerRecursively(sceneObject.layer, "");
        if (animator.Exists() && animator.speed != 1f && effect.GetComponent<ParticleSystem>() is not null)
            effect.AddComponent<EffectSpeedSync>().Follow(animator);
        // The model may be animated while the game time is stopped. Its effects must then use unscaled time as well.
        if (animator.Exists() && animator.updateMode == AnimatorUpdateMode.UnscaledTime)
            EffectObject.SetUnscaledTime(effect, true, includeInactive: true);
    }

    void ReleaseControllers(int first, int count)
    {
        foreach (AssetLoad load in completeControllerLoads.GetRange(first, count))
            load.Release();
        completeControllerLoads.RemoveRange(first, count);
    }

    /// <summary>
    /// Discards a replacement clip and returns the names of the controller's clips that it would have replaced.
    /// </summary>
    string[] DiscardClip(string path)
    {
        if (animClipHandles.Remove(path, out AssetLoad? load))
            load.Release();
        string[] states = [.. overrideAnims.Where(entry => entry.Value == path).Select(entry => entry.Key)];
        foreach (string state in states)
            overrideAnims.Remove(state);
        return states;
    }
}

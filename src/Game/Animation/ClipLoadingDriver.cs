using Ambrix;
using Ambrix.AssetBundles;
using Engine;
using Interpreter.Binding;
using ScriptHost;
using VoskPallad;

namespace VoskEngine;

/// <summary>
/// What steers a model through the <see cref="Animator"/> beside it, with a controller of its own: a template that many share, and
/// clips that the scripts name for it. Both are loaded while the game goes on, and take effect together.
/// </summary>
public abstract class ClipLoadingDriver : Component
{
    /// <summary>Scripts mostly set a model up before they switch it on.</summary>
    public Animator? animator
    {
        get => field ??= GetComponent<Animator>();
        set;
    }

    /// <summary>The clips that the model plays in the places of those of its controller.</summary>
    [NotStored]
    public AnimationClipOverrides? clipOverrides;

    /// <summary>The paths of the model's own clips, by the names of those that they replace.</summary>
    readonly Dictionary<string, string> overrideAnims = [];
    readonly Dictionary<string, AssetLoad> animClipHandles = [];

    /// <summary>The load of the template.</summary>
    AssetLoad? curControllerHandle;

    /// <summary>The template with the model's clips.</summary>
    AnimatorOverrideController? overrideController;

    /// <summary>Controllers that came with their clips in them, in the order in which they were asked for.</summary>
    readonly List<AssetLoad> readyControllers = [];

    /// <summary>How often a controller has been asked for, of either kind.</summary>
    int requests;

    /// <summary>When the template was asked for last, and that which the model plays: a late one never replaces a newer one.</summary>
    int templateRequest;
    int shownRequest;

    /// <summary>Nothing that was asked for is missing.</summary>
    private protected bool allAnimLoaded;

    /// <summary>Who waits until everything that was asked for is in place, in the order of the calls.</summary>
    private protected readonly Queue<PyObject> loadAnimClipCbs = [];

    /// <summary>Loads a clip that was asked for. <see cref="AnimLoadingManager"/> says when.</summary>
    public abstract void CustomAnimOverride(string animPath);

    /// <summary>Puts the model's controller in place when all of it has come.</summary>
    public abstract void CheckAnimLoaded();

    private protected abstract void OnAnimClipLoaded(string animPath, AssetOperationHandle op);
    private protected abstract void OnLoadTemplate(AssetOperationHandle op);
    private protected abstract void CallLoadCallback();
    private protected abstract void ClearLoadedAnimator();

    /// <summary>Also when the model was never active. Scripts' functions mostly hold it, which could never be freed then.</summary>
    protected override void TakeApart()
    {
        base.TakeApart();
        ReleaseAll();
        loadAnimClipCbs.Clear();
    }

    /// <summary>Asks for the template and for those clips that the model does not have yet.</summary>
    private protected void Request(string template, string[] stateList, string[] animList, PyObject? func)
    {
        if (animList.Length < stateList.Length)
            throw new ArgumentException($"there are {animList.Length} clips for {stateList.Length} states");
        templateRequest = ++requests;
        animator = GetComponent<Animator>();
        if (func is not null)
            loadAnimClipCbs.Enqueue(func);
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
            curControllerHandle.WhenDone(OnLoadTemplate);
        }
        else if (allAnimLoaded && overrideController.Exists())
        {
            if (animator!.controller == overrideController)
            {
                shownRequest = templateRequest;
                CallLoadCallback();
            }
            else
                CheckAnimLoaded();
        }
    }

    private protected void LoadClip(string path, string complaint)
    {
        if (!this.Exists() || !overrideAnims.ContainsValue(path))
            return;
        try
        {
            if (!animClipHandles.TryGetValue(path, out AssetLoad? load))
                animClipHandles[path] = load = new(path, typeof(AnimationClip));
            load.WhenDone(op => OnAnimClipLoaded(path, op));
        }
        catch (Exception e)
        {
            foreach (string state in Drop(path))
                XLog.Info(complaint + state);
            XLog.Error($"{e.Message}\n{e.StackTrace}");
            if (!allAnimLoaded)
                CheckAnimLoaded();
        }
    }

    private protected void TakeClip(string path)
    {
        if (allAnimLoaded || !overrideAnims.ContainsValue(path))
            return;
        if (animClipHandles.GetValueOrDefault(path)?.Asset is null)
        {
            XLog.Info("OnAnimClipLoaded can not load anim, path=" + path);
            Drop(path);
        }
        CheckAnimLoaded();
    }

    private protected void TakeTemplate(AssetOperationHandle op)
    {
        if (op.IsOk && op.Keep() is AnimatorControllerBase template)
        {
            overrideController = new(template) { name = name };
            CheckAnimLoaded();
            return;
        }
        ClearLoadedAnimator();
        CallLoadCallback();
    }

    /// <summary>False while something is missing.</summary>
    /// <param name="message">What the log says when it is complete.</param>
    private protected bool UseClips(string message)
    {
        if (!overrideController.Exists())
            return false;
        // Those that the model has may be of another controller.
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
        if (shownRequest > templateRequest)
            return true;
        (shownRequest, clipOverrides) = (templateRequest, clips);
        animator!.controller = overrideController;
        animator.applyRootMotion = false;
        return true;
    }

    /// <summary>
    /// Loads a controller that needs no clips of others. The one that was asked for last stays, whichever comes first.
    /// </summary>
    private protected void LoadReadyController(string path, PyObject? func, Action<Engine.Object?, PyObject?> use)
    {
        int asked = ++requests;
        var load = new AssetLoad(path, typeof(AnimatorControllerBase));
        readyControllers.Add(load);
        load.WhenDone(op =>
        {
            int place = readyControllers.IndexOf(load);
            if (!op.IsOk)
            {
                Release(place, 1);
                XLog.Info("can not load controller, path=" + path);
            }
            else if (shownRequest > asked)
            {
                Release(place, 1);
                func?.PyObjectCall();
            }
            else
            {
                for (int i = place - 1; i >= 0; i--)
                    if (readyControllers[i].IsDone)
                        Release(i, 1);
                shownRequest = asked;
                use(op.Keep(), func);
            }
        });
    }

    /// <summary>Gives back all that was loaded, and forgets what was asked for.</summary>
    private protected void ReleaseAll()
    {
        curControllerHandle?.Release();
        curControllerHandle = null;
        Release(0, readyControllers.Count);
        foreach (AssetLoad load in animClipHandles.Values)
            load.Release();
        animClipHandles.Clear();
        overrideAnims.Clear();
        // It is not destroyed: copies of the model play it, too.
        if (animator.Exists() && animator.controller == overrideController)
            animator.controller = null;
        overrideController = null;
        clipOverrides = null;
        allAnimLoaded = true;
    }

    private protected void RunLoadCallbacks()
    {
        if (loadAnimClipCbs.Count == 0)
            XLog.Info("Animator load error.");
        while (loadAnimClipCbs.TryDequeue(out PyObject? callback))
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

    /// <summary>Puts an effect that a clip has called to its place, where it goes on as fast as the model moves, and by the same clock.</summary>
    /// <param name="parts">The effect and, if it is not to be at the model's feet, a bone or "Camera".</param>
    private protected void Place(SceneObject effect, string[] parts, Func<string, Transform?> findBone)
    {
        Transform? parent =
            parts.Length == 1 ? null
            : parts[1] == "Camera" ? Camera.main?.transform
            : findBone(parts[1]);
        effect.transform.SetParent(parent ?? transform, worldPositionStays: false);
        // Whoever sees only the layer of the model, as the camera of a cut-in does, is to see its effects.
        if (sceneObject.layer != 0)
            effect.SetLayerRecursively(sceneObject.layer, "");
        if (animator.Exists() && animator.speed != 1f && effect.GetComponent<ParticleSystem>() is not null)
            effect.AddComponent<FigurePace>().Follow(animator);
        // The game may stand still for the model's sake.
        if (animator.Exists() && animator.updateMode == AnimatorUpdateMode.UnscaledTime)
            EffectObject.SetUnscaled(effect, true, includeInactive: true);
    }

    void Release(int first, int count)
    {
        foreach (AssetLoad load in readyControllers.GetRange(first, count))
            load.Release();
        readyControllers.RemoveRange(first, count);
    }

    /// <summary>Does without a clip. Answers the names of those that it was to replace.</summary>
    string[] Drop(string path)
    {
        if (animClipHandles.Remove(path, out AssetLoad? load))
            load.Release();
        string[] states = [.. overrideAnims.Where(entry => entry.Value == path).Select(entry => entry.Key)];
        foreach (string state in states)
            overrideAnims.Remove(state);
        return states;
    }
}

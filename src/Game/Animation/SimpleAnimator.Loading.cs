using Ambrix;
using Ambrix.AssetBundles;
using Engine;
using Interpreter.Binding;
using ScriptHost;

namespace VoskEngine;

// The controller and the clips of the model.
public sealed partial class SimpleAnimator
{
    /// <summary>The path of the controller in use.</summary>
    string templeteController = "";

    public SimpleAnimator() => allAnimLoaded = true;

    /// <summary>Gives the model a controller, with clips of its own. What it has already is not loaded again.</summary>
    /// <param name="stateList">Names of clips of the controller.</param>
    /// <param name="animList">The paths of those that are to be played instead.</param>
    /// <param name="loadComplete">Does not matter.</param>
    /// <param name="func">Runs when the model can be used with them, also when the controller could not be loaded.</param>
    public void CreateAnimatorController(
        string templete,
        string[] stateList,
        string[] animList,
        bool loadComplete = true,
        PyObject? func = null
    )
    {
        if (HotFix.Replaces(400, this, templete, stateList, animList, loadComplete, func))
            return;
        XLog.Info($"[LoadingAnim] CreateAnimatorController templete:{templete}, {func}");
        if (templete != templeteController)
        {
            ClearLoadedAnimator();
            templeteController = templete;
        }
        Request(templete, stateList, animList, func);
    }

    public override void CustomAnimOverride(string animPath)
    {
        if (HotFix.Replaces(399, this, animPath))
            return;
        LoadClip(animPath, "[LoadingAnim] OnAnimClipLoaded can not load anim, path=");
    }

    public override void CheckAnimLoaded()
    {
        if (HotFix.Replaces(888, this))
            return;
        if (UseClips($"OnAnimClipLoaded ALL Complete, {name} {string.Join(", ", loadAnimClipCbs)}"))
            CallLoadCallback();
    }

    /// <summary>Gives the model a controller that has its clips.</summary>
    /// <param name="func">Runs when it can be used; not when the controller could not be loaded.</param>
    public void LoadAnimatorController(string controllerOverridePath, PyObject? func)
    {
        if (HotFix.Replaces(403, this, controllerOverridePath, func))
            return;
        LoadReadyController(controllerOverridePath, func, OnAnimatorLoaded);
    }

    public void OnAnimatorLoaded(object? obj, PyObject? func)
    {
        if (HotFix.Replaces(404, this, obj, func))
            return;
        if (!this.Exists())
            return;
        animator = GetComponent<Animator>()!;
        if (obj is AnimatorOverrideController loaded)
        {
            clipOverrides = new(loaded);
            animator.controller = new AnimatorOverrideController(loaded) { name = loaded.name };
        }
        else
            animator.controller = (AnimatorControllerBase?)obj;
        animator.applyRootMotion = false;
        func?.PyObjectCall();
    }

    private protected override void OnAnimClipLoaded(string animPath, AssetOperationHandle op)
    {
        if (HotFix.Replaces(401, this, animPath, op))
            return;
        TakeClip(animPath);
    }

    private protected override void OnLoadTemplate(AssetOperationHandle op)
    {
        if (HotFix.Replaces(886, this, op))
            return;
        TakeTemplate(op);
    }

    private protected override void CallLoadCallback()
    {
        if (HotFix.Replaces(887, this))
            return;
        RunLoadCallbacks();
    }

    private protected override void ClearLoadedAnimator()
    {
        if (HotFix.Replaces(405, this))
            return;
        ReleaseAll();
        templeteController = "";
    }
}

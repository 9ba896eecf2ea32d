using Ambrix;
using Ambrix.AssetBundles;
using Engine;
using Interpreter.Binding;
using ScriptHost;

namespace VoskEngine;

// Loading of the controller and the clips.
public sealed partial class SimpleAnimator
{
    /// <summary>The path of the current template controller.</summary>
    string templeteController = "";

    public SimpleAnimator() => allAnimLoaded = true;

    /// <summary>
    /// Loads a template controller and animation clips that replace clips of the template. If the template is the same as
    /// before, assets that the model already has are not loaded again.
    /// </summary>
    /// <param name="stateList">The names of the template's clips that are replaced.</param>
    /// <param name="animList">The asset paths of the replacements, in the same order.</param>
    /// <param name="loadComplete">Not used.</param>
    /// <param name="func">
    /// The function that is called when the model is ready, or when the controller could not be loaded.
    /// </param>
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
        LoadTemplateAndClips(templete, stateList, animList, func);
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
        if (TryApplyClips($"OnAnimClipLoaded ALL Complete, {name} {string.Join(", ", loadCallbacks)}"))
            CallLoadCallback();
    }

    /// <summary>Loads a controller that already contains the model's clips.</summary>
    /// <param name="func">
    /// The function that is called when the model is ready. It is not called if the controller could not be loaded.
    /// </param>
    public void LoadAnimatorController(string controllerOverridePath, PyObject? func)
    {
        if (HotFix.Replaces(403, this, controllerOverridePath, func))
            return;
        LoadCompleteController(controllerOverridePath, func, OnAnimatorLoaded);
    }

    public void OnAnimatorLoaded(object? obj, PyObject? func)
    {
        if (HotFix.Replaces(404, this, obj, func))
            return;
        if (!this.Exists())
            return;
        animator = GetComponent<Animator>()!;
        if (obj is AnimatorOverrideController loadedController)
        {
            clipOverrides = new(loadedController);
            animator.controller = new AnimatorOverrideController(loadedController) { name = loadedController.name };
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
        HandleClipLoaded(animPath);
    }

    private protected override void OnLoadTemplate(AssetOperationHandle op)
    {
        if (HotFix.Replaces(886, this, op))
            return;
        HandleTemplateLoaded(op);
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

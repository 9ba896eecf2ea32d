using Ambrix;
using Ambrix.AssetBundles;
using Engine;
using Interpreter.Binding;
using ScriptHost;
using VoskPallad;

namespace VoskEngine;

// Loading of the controller and the clips.
public sealed partial class MixAnimationMecanim
{
    /// <summary>
    /// Loads animation clips and replaces clips of the shared controller with them. Clips that the character already has are not
    /// loaded again.
    /// </summary>
    /// <param name="stateList">The names of the shared controller's clips that are replaced.</param>
    /// <param name="animList">The asset paths of the replacements, in the same order.</param>
    /// <param name="loadComplete">Not used.</param>
    /// <param name="func">
    /// The function that is called when the character is ready, or when the controller could not be loaded.
    /// </param>
    public void CreateAnimatorController(string[] stateList, string[] animList, bool loadComplete = true, PyObject? func = null)
    {
        if (HotFix.Replaces(49, this, stateList, animList, loadComplete, func))
            return;
        LoadTemplateAndClips(originalControllerPath, stateList, animList, func);
    }

    public override void CustomAnimOverride(string animPath)
    {
        if (HotFix.Replaces(48, this, animPath))
            return;
        XLog.Info($"CustomAnimOverride: {animPath}, {name}");
        LoadClip(animPath, "OnAnimClipLoaded can not load anim, path=");
    }

    public override void CheckAnimLoaded()
    {
        if (HotFix.Replaces(885, this))
            return;
        if (!TryApplyClips($"OnAnimClipLoaded ALL Complete, {name}"))
            return;
        loadCallbacks.TryDequeue(out PyObject? callback);
        OnControllerSetup(callback);
        if (loadCallbacks.Count > 0)
            RunLoadCallbacks();
    }

    /// <summary>Loads a controller that already contains the character's clips.</summary>
    /// <param name="func">
    /// The function that is called when the character is ready. It is not called if the controller could not be loaded.
    /// </param>
    public void LoadAnimatorController(string controllerOverridePath, PyObject? func)
    {
        if (HotFix.Replaces(53, this, controllerOverridePath, func))
            return;
        LoadCompleteController(controllerOverridePath, func, (controller, func) => OnAnimatorLoaded(controller, func));
    }

    /// <summary>Assigns a loaded controller to the character.</summary>
    /// <param name="noCopyOverrider">Whether the character uses the controller itself instead of a copy.</param>
    public void OnAnimatorLoaded(object? obj, PyObject? func, bool noCopyOverrider = false)
    {
        if (HotFix.Replaces(51, this, obj, func, noCopyOverrider))
            return;
        animator = GetComponent<Animator>()!;
        var loadedController = (AnimatorOverrideController)obj!;
        clipOverrides = new(loadedController);
        if (!noCopyOverrider)
            animatorControllerOverride = new(loadedController) { name = loadedController.name };
        animator.controller = noCopyOverrider ? loadedController : animatorControllerOverride;
        OnControllerSetup(func);
    }

    /// <summary>Completes the setup of the character after its controller was assigned.</summary>
    public void OnControllerSetup(PyObject? func)
    {
        if (HotFix.Replaces(52, this, func))
            return;
        isInited = true;
        // The clip whose event would end a current hit reaction may have been replaced.
        SpellHitStateEnd(HitFadeDuration);
        RegisterStateHitEnd();
        animator!.applyRootMotion = false;
        SetLoopInfo();
        sceneObject.SetGameObjectScaleAndUIHead(transform.localScale, uiOffset);
        func?.PyObjectCall();
    }

    private protected override void OnAnimClipLoaded(string animPath, AssetOperationHandle op)
    {
        if (HotFix.Replaces(50, this, animPath, op))
            return;
        HandleClipLoaded(animPath);
    }

    private protected override void OnLoadTemplate(AssetOperationHandle op)
    {
        if (HotFix.Replaces(883, this, op))
            return;
        HandleTemplateLoaded(op);
    }

    private protected override void CallLoadCallback()
    {
        if (HotFix.Replaces(884, this))
            return;
        XLog.Info($"CallLoadCallback: {name}, {string.Join(", ", loadCallbacks)}");
        RunLoadCallbacks();
    }

    private protected override void ClearLoadedAnimator()
    {
        if (HotFix.Replaces(74, this))
            return;
        ReleaseAll();
    }
}

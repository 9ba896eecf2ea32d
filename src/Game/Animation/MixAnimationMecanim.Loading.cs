using Ambrix;
using Ambrix.AssetBundles;
using Engine;
using Interpreter.Binding;
using ScriptHost;
using VoskPallad;

namespace VoskEngine;

// The controller and the clips of the character.
public sealed partial class MixAnimationMecanim
{
    /// <summary>Gives the character clips of its own. Those that it has already are not loaded again.</summary>
    /// <param name="stateList">Names of clips of the shared controller.</param>
    /// <param name="animList">The paths of those that are to be played instead.</param>
    /// <param name="loadComplete">Does not matter.</param>
    /// <param name="func">Runs when the character can be used with them, also when the controller could not be loaded.</param>
    public void CreateAnimatorController(string[] stateList, string[] animList, bool loadComplete = true, PyObject? func = null)
    {
        if (HotFix.Replaces(49, this, stateList, animList, loadComplete, func))
            return;
        Request(originalControllerPath, stateList, animList, func);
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
        if (!UseClips($"OnAnimClipLoaded ALL Complete, {name}"))
            return;
        loadAnimClipCbs.TryDequeue(out PyObject? first);
        OnControllerSetup(first);
        if (loadAnimClipCbs.Count > 0)
            RunLoadCallbacks();
    }

    /// <summary>Gives the character a controller that has its clips.</summary>
    /// <param name="func">Runs when it can be used; not when the controller could not be loaded.</param>
    public void LoadAnimatorController(string controllerOverridePath, PyObject? func)
    {
        if (HotFix.Replaces(53, this, controllerOverridePath, func))
            return;
        LoadReadyController(controllerOverridePath, func, (controller, func) => OnAnimatorLoaded(controller, func));
    }

    /// <param name="noCopyOverrider">The character plays the controller itself, not a copy with clips of its own.</param>
    public void OnAnimatorLoaded(object? obj, PyObject? func, bool noCopyOverrider = false)
    {
        if (HotFix.Replaces(51, this, obj, func, noCopyOverrider))
            return;
        animator = GetComponent<Animator>()!;
        var loaded = (AnimatorOverrideController)obj!;
        clipOverrides = new(loaded);
        if (!noCopyOverrider)
            animatorControllerOverride = new(loaded) { name = loaded.name };
        animator.controller = noCopyOverrider ? loaded : animatorControllerOverride;
        OnControllerSetup(func);
    }

    /// <summary>The controller is in place: the character can be used.</summary>
    public void OnControllerSetup(PyObject? func)
    {
        if (HotFix.Replaces(52, this, func))
            return;
        isInited = true;
        // The clip that would tell its end may have been replaced.
        SpellHitStateEnd(HitFade);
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
        TakeClip(animPath);
    }

    private protected override void OnLoadTemplate(AssetOperationHandle op)
    {
        if (HotFix.Replaces(883, this, op))
            return;
        TakeTemplate(op);
    }

    private protected override void CallLoadCallback()
    {
        if (HotFix.Replaces(884, this))
            return;
        XLog.Info($"CallLoadCallback: {name}, {string.Join(", ", loadAnimClipCbs)}");
        RunLoadCallbacks();
    }

    private protected override void ClearLoadedAnimator()
    {
        if (HotFix.Replaces(74, this))
            return;
        ReleaseAll();
    }
}

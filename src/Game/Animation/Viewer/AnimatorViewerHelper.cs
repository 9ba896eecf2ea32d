using Engine;
using Engine.Timelines;

namespace VoskEngine;

/// <summary>
/// Plays the actions of the model in the action viewer: either one action with all its events, or the actions that the public
/// fields select.
/// </summary>
public sealed partial class AnimatorViewerHelper : Component
{
    // A camera view in which a character is clearly visible.
    static readonly Vector3 cameraPosition = new(18.4f, 17.8f, -8.6f);
    static readonly Vector3 cameraAngles = new(45f, -65f, 0f);
    const float CameraFieldOfView = 30f;

    /// <summary>The time in seconds between the last event of an action and its repetition.</summary>
    const float RepeatDelay = 0.2f;

    /// <summary>The start time of an action in seconds. It is negative, so that events at time 0 are not skipped.</summary>
    const float InitialTime = -0.001f;

    public HelperMode mode;

    /// <summary>The target of hits and camera shots.</summary>
    public SceneObject? dummyTarget;

    [NotStored]
    public string spellCmd = "";

    [NotStored]
    public int stateValue = -1;

    [NotStored]
    public BulletSetting? bulletSetting;

    [NotStored]
    public List<AnimClipInfo> events = [];

    /// <summary>The current time of the action in seconds.</summary>
    [NotStored]
    public float spellTime;

    [NotStored]
    public float spellLen;

    bool nextAction;

    MixAnimationMecanim Driver => GetComponent<MixAnimationMecanim>()!;

    static TimelineDirector? Director => AnimatorViewerManager.GetInstance()?.Director;

    public override void Start()
    {
        if (AnimatorViewerManager.GetInstance() is not { autoChangeCamera: true } || Camera.main is not { } camera)
            return;
        camera.transform.position = cameraPosition;
        camera.transform.eulerAngles = cameraAngles;
        camera.fieldOfView = CameraFieldOfView;
    }

    public override void Update()
    {
        SceneObject.Find("UIModelCamera")?.SetActive(false);
        GetComponent<MixAnimationMecanim>()?.SetPlayEffectSilence(mode == HelperMode.Spell);
        UpdateBullets();
        UpdateSpell();
    }

    /// <summary>Sets up the model again. Authoring tools call this method after they have changed its settings.</summary>
    public void SettingsChanged() => GetComponent<MixAnimationMecanim>()?.Setup(true);

    /// <summary>Starts an action. Does nothing unless <see cref="mode"/> is <see cref="HelperMode.Spell"/>.</summary>
    /// <param name="cmd">The family and the variant of a spell, as in "Atk-2", or the name of a state.</param>
    /// <param name="fromUpdate">Whether to reset the manager's timeline as well.</param>
    /// <param name="stateValue">The number of a role state, or -1 for none.</param>
    public void PlayAction(string cmd, List<AnimClipInfo> events, BulletSetting? bulletSetting, bool fromUpdate, int stateValue)
    {
        if (mode != HelperMode.Spell || !Application.isPlaying)
            return;
        (spellCmd, this.stateValue, this.events, this.bulletSetting) = (cmd, stateValue, events, bulletSetting);
        if (string.IsNullOrEmpty(cmd))
            return;
        if (fromUpdate && Director is { } director)
            director.time = 0;
        Debug.Log("+++++++++++++++++++" + cmd);
        string[] parts = cmd.Split('-');
        MixAnimationMecanim driver = Driver;
        Animator animator = driver.animator!;
        driver.SetInBattle(true);
        if (parts.Length >= 2)
            PlaySpell(driver, parts[0].ToLowerInvariant(), int.TryParse(parts[1], out int variant) ? variant : 0);
        else
        {
            driver.JumpToState("StartPose", 0, 0f);
            animator.Evaluate(0f);
            if (stateValue != -1)
                driver.ToState(stateValue);
            else
                EnterState(driver, cmd);
        }
        nextAction = false;
        spellTime = InitialTime;
        spellLen = (events.Count > 0 ? events[^1].start : 0f) + RepeatDelay;
    }

    static void EnterState(MixAnimationMecanim driver, string state)
    {
        if (state == "CutIn")
            driver.animator!.SetTrigger("cut_in");
        else
            driver.JumpToState(state, 0, 0f);
    }

    /// <summary>Starts a spell. Ultimate spells also use the layer for hit reactions, without a fade.</summary>
    static void PlaySpell(MixAnimationMecanim driver, string family, int variant)
    {
        driver.PlaySpell(family, variant);
        if (family != "utr")
            return;
        string state = $"Utr{variant}{(driver.GetLoopInfo(3, variant) ? "Start" : "LoopEnd")}";
        driver.JumpToState(state, MixAnimationMecanim.fullLayerIdx, 0f);
        driver.JumpToState(state, MixAnimationMecanim.hitLayerIdx, 0f);
    }

    public enum HelperMode
    {
        /// <summary>The public fields select the actions.</summary>
        Generic = 0,

        /// <summary><see cref="PlayAction"/> selects the action.</summary>
        Spell = 1,
    }
}

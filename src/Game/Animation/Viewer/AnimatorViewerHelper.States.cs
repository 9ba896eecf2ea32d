using Engine;
using Engine.Playables;
using Random = Engine.Random;

namespace VoskEngine;

// Controls the model according to public fields, which authors or timelines set.
public sealed partial class AnimatorViewerHelper
{
    static readonly string[] families = ["atk", "psv", "act", "utr"];

    /// <summary>The number of variants in each spell family.</summary>
    const int VariantCount = 5;

    /// <summary>The pause in seconds between two spells that are played automatically.</summary>
    const double AutoPlayPause = 0.1;

    // Not used by the client. Authoring tools can set these fields.
    public bool play = true;
    public bool step;
    public bool absStep = true;

    public bool isBattle;
    public bool isRun;

    /// <summary>The number of a role state, or 0 for none.</summary>
    public int state;

    /// <summary>Whether the next update ends the current role state. The update resets this field.</summary>
    public bool toStateEnd;
    public bool death;

    // Each of these fields starts a spell of one family. A looping spell ends when its field is set to false.
    public bool atk;
    public bool psv;
    public bool act;
    public bool utr;
    public bool cutIn;

    /// <summary>
    /// Whether the spell variants are chosen at random from <see cref="seqs"/>. If that list is empty, variant 0 is played.
    /// </summary>
    public bool random;

    /// <summary>Whether spells that do not loop are repeated.</summary>
    public bool autoPlay;

    /// <summary>The speed of the animator. With -1, it is not changed.</summary>
    public float speed = 1f;

    /// <summary>
    /// The spell variants to play, in this order. If the list is empty, all variants that have clips are played.
    /// </summary>
    public List<int> seqs = [];

    [NotStored]
    public Action? callbackOnSpellEnd;

    readonly bool[] previousSwitches = new bool[families.Length];
    List<int> oldSeqs = [];
    int seqIndex = -1;
    bool inDeath;
    int autoPlayState;
    double timeToAutoPlay;

    /// <summary>
    /// Applies the public fields to the model. Intended for timelines of authoring tools; the client does not call this method.
    /// </summary>
    /// <param name="playerData">The model or one of its components.</param>
    public void UpdateState(Playable playable, Engine.Object? playerData)
    {
        var model = playerData as SceneObject ?? (playerData as Component)?.sceneObject;
        if (model?.GetComponent<MixAnimationMecanim>() is not { } driver || model.GetComponent<Animator>() is not { } animator)
            return;
        UpdateState(animator, driver, animator.GetCurrentState(0));
        if (speed != -1f)
            animator.speed = speed;
    }

    public void UpdateState(Animator animator, MixAnimationMecanim driver, AnimatorStateInfo info)
    {
        if (TryGoToStartPosState(animator, driver, info) || TryGoToState(animator, driver))
            return;
        AutoPlay(driver);
        TryGoToRun(animator, driver);
        for (int family = 0; family < families.Length; family++)
            ApplySwitch(driver, family);
        if (cutIn)
            animator.SetTrigger("cut_in");
        cutIn = false;
    }

    /// <summary>Jumps to a state. If the state is already playing, it restarts.</summary>
    public void JumpToState(Animator animator, MixAnimationMecanim driver, AnimatorStateInfo info, string toState)
    {
        if (info.IsName(toState))
        {
            driver.JumpToState(toState == "Move" ? "StartPose" : "Move", 0, 0f);
            animator.Evaluate(0f);
        }
        driver.JumpToState(toState, 0, 0f);
    }

    /// <summary>
    /// Returns whether <see cref="seqs"/> has changed since the last call. If so, playback continues with the first variant.
    /// </summary>
    public bool IsSeqsChange()
    {
        if (seqs.SequenceEqual(oldSeqs))
            return false;
        (oldSeqs, seqIndex) = ([.. seqs], -1);
        return true;
    }

    /// <summary>
    /// Enters or leaves the battle stance. Returns true if the model left it; the remaining fields are then ignored.
    /// </summary>
    public bool TryGoToStartPosState(Animator animator, MixAnimationMecanim driver, AnimatorStateInfo info)
    {
        if (animator.GetBool("isBattle") == isBattle)
            return false;
        driver.SetInBattle(isBattle);
        if (!isBattle)
            JumpToState(animator, driver, info, "StartPose");
        return !isBattle;
    }

    /// <summary>
    /// Enters or leaves a role state, or starts the death sequence. Returns true if the remaining fields must be ignored.
    /// </summary>
    public bool TryGoToState(Animator animator, MixAnimationMecanim driver)
    {
        int currentState = animator.GetInteger("State");
        if (toStateEnd)
        {
            toStateEnd = false;
            driver.ToStateEnd();
            return true;
        }
        if (state != 0)
        {
            if (state != currentState)
            {
                Debug.Log(currentState);
                driver.ToState(state);
            }
            return true;
        }
        if (death && !inDeath)
            driver.PlayDeath(null, true);
        inDeath = death;
        return death;
    }

    public void TryGoToRun(Animator animator, MixAnimationMecanim driver)
    {
        if (animator.GetInteger("State") == 0 && animator.GetBool("isRun") == isRun)
            return;
        if (isRun)
        {
            driver.Run(1);
            animator.Evaluate(0.2f);
        }
        else
            TryGoToBattleIdle(driver);
    }

    public void TryGoToBattleIdle(MixAnimationMecanim driver) => driver.Stand(1);

    void AutoPlay(MixAnimationMecanim driver)
    {
        if (!autoPlay)
            autoPlayState = 0;
        else if (callbackOnSpellEnd is null)
            return;
        else if (!driver.IsSpellEmpty())
            autoPlayState = 1;
        else if (autoPlayState > 1 && Time.realtimeSinceStartup - timeToAutoPlay > AutoPlayPause)
        {
            autoPlayState = 0;
            callbackOnSpellEnd();
        }
        else if (autoPlayState++ <= 1)
            timeToAutoPlay = Time.realtimeSinceStartup;
    }

    void ApplySwitch(MixAnimationMecanim driver, int family)
    {
        IsSeqsChange();
        bool isOn = IsSwitchOn(family);
        if (isOn && !previousSwitches[family])
            StartSpell(driver, family);
        else if (!isOn && previousSwitches[family])
            driver.PlayActionEnd("", -1);
        previousSwitches[family] = IsSwitchOn(family);
    }

    void StartSpell(MixAnimationMecanim driver, int family)
    {
        int variant = Math.Clamp(SelectVariant(driver, family), 0, VariantCount - 1);
        PlaySpell(driver, families[family], variant);
        bool loops = driver.GetLoopInfo(family, variant);
        if (!loops)
            atk = psv = act = utr = false;
        callbackOnSpellEnd = autoPlay && !loops ? () => StartSpell(driver, family) : null;
        autoPlayState = 0;
    }

    int SelectVariant(MixAnimationMecanim driver, int family)
    {
        if (random)
            return seqs.Count > 0 ? seqs[Random.Range(0, seqs.Count)] : 0;
        if (seqs.Count > 0)
            return seqs[seqIndex = (seqIndex + 1) % seqs.Count];
        for (int attempt = 0; attempt < VariantCount; attempt++)
        {
            seqIndex = (seqIndex + 1) % VariantCount;
            string endClip = $"{char.ToUpperInvariant(families[family][0])}{families[family][1..]}{seqIndex}LoopEnd";
            if (driver.clipOverrides?.GetAnimationClip(endClip) is not null)
                break;
        }
        return seqIndex;
    }

    bool IsSwitchOn(int family) =>
        family switch
        {
            0 => atk,
            1 => psv,
            2 => act,
            _ => utr,
        };
}

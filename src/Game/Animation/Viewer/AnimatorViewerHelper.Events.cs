using System.Collections;
using Engine;

namespace VoskEngine;

// Playback of an action with its events.
public sealed partial class AnimatorViewerHelper
{
    const string HitMarker = "effects/spell/Burst.json";

    /// <summary>The minimum change of the timeline's time in seconds that updates the model.</summary>
    const double SmallestStep = 0.01;

    bool inPauseMode;
    Routine? scrubbing;

    public void UpdateSpell()
    {
        if (mode != HelperMode.Spell)
            return;
        if (Director is { isPaused: true })
        {
            scrubbing ??= StartRoutine(Scrub());
            inPauseMode = true;
            return;
        }
        if (inPauseMode)
        {
            (scrubbing, inPauseMode) = (null, false);
            Driver.animator!.Play();
        }
        if (string.IsNullOrEmpty(spellCmd))
            return;
        MixAnimationMecanim driver = Driver;
        float previous = spellTime;
        if (driver.animator!.isPlaying)
            spellTime += Time.deltaTime;
        foreach (AnimClipInfo happening in events)
            if (!nextAction && happening.start > previous && happening.start <= spellTime)
                Happen(driver, happening);
        if (Director is { } director)
            director.time = spellTime;
        if (!driver.inSpell && spellTime >= spellLen)
            PlayAction(spellCmd, events, bulletSetting, true, stateValue);
    }

    void Happen(MixAnimationMecanim driver, AnimClipInfo happening)
    {
        Debug.Log("----------" + happening.funcName);
        switch (happening.funcName)
        {
            case "hit":
                EffectManager.GetInstance().CreateBindEffect(HitMarker, dummyTarget, "fx_hit", false, null, null);
                break;
            case "loopEnd":
                driver.PlayActionEnd("", -1);
                break;
            case "playeffect":
                Aloud(() => driver.playeffectforce(happening.stringParam));
                break;
            case "playsound":
                driver.playsound(happening.stringParam);
                break;
            case "playeffectend":
                driver.playeffectend(happening.stringParam);
                break;
            case "cinemachine":
                driver.SetCinemaTargets(dummyTarget.Exists() ? [dummyTarget] : null);
                driver.SetIgnoreCinemaEvent(false);
                Aloud(() => driver.StartCinemachine(happening.stringParam));
                driver.SetIgnoreCinemaEvent(true);
                break;
            case "bullet":
                OnBullet();
                break;
            case "end":
                nextAction = true;
                break;
        }

        void Aloud(Action act)
        {
            driver.SetPlayEffectSilence(false);
            act();
            driver.SetPlayEffectSilence(true);
        }
    }

    /// <summary>Shows the model at the time of the timeline while the timeline is paused.</summary>
    IEnumerator Scrub()
    {
        if (string.IsNullOrEmpty(spellCmd))
            yield break;
        string command = spellCmd;
        Animator animator = Driver.animator!;
        animator.Stop();
        float loopStart = StartOf("loopStart") ?? -1f;
        float loopEnd = StartOf("loopEnd") ?? -1f;
        float end = StartOf("end") ?? 0f;
        while (Director is { isPaused: true } director && spellCmd == command)
        {
            if (Math.Abs(director.time - spellTime) > SmallestStep)
            {
                spellTime = (float)director.time;
                Show(animator, command.Split('-'), loopStart, loopEnd, end);
            }
            yield return Wait.FixedStep;
        }
        scrubbing = null;
    }

    void Show(Animator animator, string[] parts, float loopStart, float loopEnd, float end)
    {
        animator.Play("Empty", MixAnimationMecanim.hitLayerIdx);
        animator.Evaluate(0f);
        if (parts.Length >= 2)
        {
            var (phase, from, to) =
                spellTime < loopStart ? ("Start", 0f, loopStart)
                : loopEnd < 0f ? ("LoopEnd", 0f, end)
                : spellTime < loopEnd ? ("Loop", Math.Max(loopStart, 0f), loopEnd)
                : ("LoopEnd", loopEnd, end);
            float place = to > from ? (spellTime - from) / (to - from) : 0f;
            animator.Play(parts[0] + parts[1] + phase, MixAnimationMecanim.fullLayerIdx, place);
            animator.Play(parts[0] + parts[1] + phase, MixAnimationMecanim.hitLayerIdx, place);
            animator.Evaluate(0f);
            return;
        }
        Driver.JumpToState("StartPose", 0, 0f);
        animator.Evaluate(0f);
        Begin(Driver, parts[0]);
        animator.Evaluate(0f);
        animator.Evaluate(spellTime);
    }

    float? StartOf(string name) => events.FindLast(happening => happening.funcName == name)?.start;
}

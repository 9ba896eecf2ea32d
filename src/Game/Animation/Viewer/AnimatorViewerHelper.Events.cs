/*
 * Plays one action in Spell mode, either running with its events or frozen at a time chosen on the
 * timeline. While the director runs, UpdateSpell advances spellTime, runs the events just passed,
 * copies the time to the director and restarts the action once it is over. While the director is
 * paused, the direction reverses: the Scrub routine reads the director's time into spellTime and
 * poses the model to match. PlayAction must have set spellCmd, events and spellLen first.
 */
using System.Collections;
using Engine;

namespace VoskEngine;

// Playback of an action with its events.
public sealed partial class AnimatorViewerHelper
{
    const string HitMarker = "effects/spell/Burst.json";

    /// <summary>The minimum change of the timeline's time, in seconds, at which the model is updated.</summary>
    const double MinTimeChange = 0.01;

    bool inPauseMode;
    Routine? scrubRoutine;

    public void UpdateSpell()
    {
        if (mode != HelperMode.Spell)
            return;
        if (Director is { isPaused: true })
        {
            scrubRoutine ??= StartRoutine(Scrub());
            inPauseMode = true;
            return;
        }
        // Scrub stopped the animator, so it must be started again here. Scrub's own loop ends
        // because it checks isPaused.
        if (inPauseMode)
        {
            (scrubRoutine, inPauseMode) = (null, false);
            Driver.animator!.Play();
        }
        if (string.IsNullOrEmpty(spellCmd))
            return;
        MixAnimationMecanim driver = Driver;
        float previous = spellTime;
        if (driver.animator!.isPlaying)
            spellTime += Time.deltaTime;
        // An event runs when its start lies in the interval from previous (exclusive) to spellTime
        // (inclusive), so successive frames do not repeat it. Starting at -0.001, a 0.016 s frame
        // reaches 0.015 and includes an event at 0. After "end" sets nextAction, later events are
        // skipped until PlayAction clears it.
        foreach (AnimClipInfo actionEvent in events)
            if (!nextAction && actionEvent.start > previous && actionEvent.start <= spellTime)
                RunEvent(driver, actionEvent);
        if (Director is { } director)
            director.time = spellTime;
        if (!driver.inSpell && spellTime >= spellLen)
            PlayAction(spellCmd, events, bulletSetting, true, stateValue);
    }

    void RunEvent(MixAnimationMecanim driver, AnimClipInfo actionEvent)
    {
        Debug.Log("----------" + actionEvent.funcName);
        switch (actionEvent.funcName)
        {
            case "hit":
                EffectManager.GetInstance().CreateBindEffect(HitMarker, dummyTarget, "fx_hit", false, null, null);
                break;
            case "loopEnd":
                driver.PlayActionEnd("", -1);
                break;
            case "playeffect":
                RunUnsilenced(() => driver.playeffectforce(actionEvent.stringParam));
                break;
            case "playsound":
                driver.playsound(actionEvent.stringParam);
                break;
            case "playeffectend":
                driver.playeffectend(actionEvent.stringParam);
                break;
            case "cinemachine":
                driver.SetCinemaTargets(dummyTarget.Exists() ? [dummyTarget] : null);
                driver.SetIgnoreCinemaEvent(false);
                RunUnsilenced(() => driver.StartCinemachine(actionEvent.stringParam));
                driver.SetIgnoreCinemaEvent(true);
                break;
            case "bullet":
                OnBullet();
                break;
            case "end":
                nextAction = true;
                break;
        }

        // Update silences effects each frame in Spell mode, so the silence is lifted only for the
        // duration of the call.
        void RunUnsilenced(Action action)
        {
            driver.SetPlayEffectSilence(false);
            action();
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
        float loopStart = FindStartTime("loopStart") ?? -1f;
        float loopEnd = FindStartTime("loopEnd") ?? -1f;
        float end = FindStartTime("end") ?? 0f;
        // A different command also ends the loop, because the start times above belong to the old
        // one.
        while (Director is { isPaused: true } director && spellCmd == command)
        {
            if (Math.Abs(director.time - spellTime) > MinTimeChange)
            {
                spellTime = (float)director.time;
                ShowPose(animator, command.Split('-'), loopStart, loopEnd, end);
            }
            yield return Wait.FixedStep;
        }
        scrubRoutine = null;
    }

    void ShowPose(Animator animator, string[] parts, float loopStart, float loopEnd, float end)
    {
        animator.Play("Empty", MixAnimationMecanim.hitLayerIdx);
        animator.Evaluate(0f);
        if (parts.Length >= 2)
        {
            // With loopStart 0.5, loopEnd 1.5 and end 2, time 1 gives "Loop" at 0.5 and time 1.75
            // gives "LoopEnd" at 0.5. Without a loopEnd event (-1), "LoopEnd" spans 0 to end.
            // "Atk-2" thus plays a state such as "Atk2Loop".
            var (phase, from, to) =
                spellTime < loopStart ? ("Start", 0f, loopStart)
                : loopEnd < 0f ? ("LoopEnd", 0f, end)
                : spellTime < loopEnd ? ("Loop", Math.Max(loopStart, 0f), loopEnd)
                : ("LoopEnd", loopEnd, end);
            float normalizedTime = to > from ? (spellTime - from) / (to - from) : 0f;
            animator.Play(parts[0] + parts[1] + phase, MixAnimationMecanim.fullLayerIdx, normalizedTime);
            animator.Play(parts[0] + parts[1] + phase, MixAnimationMecanim.hitLayerIdx, normalizedTime);
            animator.Evaluate(0f);
            return;
        }
        // Plain states have no phases to seek in, so the action is replayed from StartPose and
        // advanced by spellTime in one step.
        Driver.JumpToState("StartPose", 0, 0f);
        animator.Evaluate(0f);
        EnterState(Driver, parts[0]);
        animator.Evaluate(0f);
        animator.Evaluate(spellTime);
    }

    float? FindStartTime(string name) => events.FindLast(actionEvent => actionEvent.funcName == name)?.start;
}

using Engine;
using ScriptHost;

namespace VoskEngine;

// Spells: each family has a trigger that starts a spell, and a number selects the variant. Some spells loop until they are ended.
public sealed partial class MixAnimationMecanim
{
    [NotStored]
    public bool inSpell;

    /// <summary>The duration in seconds of the last phase of each spell, by family and variant.</summary>
    readonly float[,] spellTime = new float[actionCmd.Length, VariantCount];

    /// <summary>Whether a spell loops until it is ended, by family and variant.</summary>
    readonly bool[,] loopInfo = new bool[actionCmd.Length, VariantCount];

    /// <summary>The trigger that ends the current looping action.</summary>
    int actionTriggerEnd;

    /// <summary>
    /// The family of the spell that was played last, or -1 if no spell was played or <see cref="PlayActionEnd"/> has ended it.
    /// </summary>
    int actionIndex = -1;
    string? spellCmd;
    int spellIndex;

    /// <summary>Gets whether the character plays a spell or another action.</summary>
    bool IsActing => animator!.HasState(fullLayerIdx, emptyState) && (animator.IsInTransition(fullLayerIdx) || !IsSpellEmpty());

    /// <summary>
    /// The remaining animation time of the spell in seconds, or null if the spell loops or no spell is playing.
    /// </summary>
    double? remainingSpellTime;

    /// <summary>
    /// The scaled and the unscaled time at which <see cref="remainingSpellTime"/> was last updated. The updates take place in
    /// each frame, because the speed and the time mode of the animator may change.
    /// </summary>
    (double Scaled, double Unscaled) lastSpellUpdate;

    static (double Scaled, double Unscaled) CurrentTimes => (Time.time, Time.unscaledTime);

    /// <summary>Plays a spell. A previous spell ends.</summary>
    /// <param name="spellCmd">The family of the spell: "atk", "psv", "act", "utr" or "born".</param>
    /// <param name="actionSelect">The variant from 0 to 4.</param>
    public void PlaySpell(string spellCmd, int actionSelect = 1)
    {
        if (HotFix.Replaces(69, this, spellCmd, actionSelect))
            return;
        if (!isInited)
            return;
        int family = Array.IndexOf(actionCmd, spellCmd);
        if (family < 0 || actionSelect is < 0 or >= VariantCount)
            throw new ArgumentOutOfRangeException(
                null,
                $"Unknown spell \"{spellCmd}\" {actionSelect}: expected {string.Join(", ", actionCmd)} with a variant from 0 to {VariantCount - 1}."
            );
        bool loops = loopInfo[family, actionSelect];
        actionTriggerEnd = actionLoopEndHash[family];
        animator!.SetInteger(actionSelectHash, actionSelect);
        actionIndex = family;
        ClearSpellState();
        ResetActionTriggers();
        animator.SetBool(actionLoopHash[family], loops);
        animator.ResetTrigger(actionTriggerEnd);
        animator.SetTrigger(actionCmdHash[family]);
        if (!loops)
            (remainingSpellTime, lastSpellUpdate) = (spellTime[family, actionSelect], CurrentTimes);
        inSpell = true;
        animator.SetBool(inSpellHash, true);
        (this.spellCmd, spellIndex) = (spellCmd, actionSelect);
    }

    /// <summary>
    /// Starts an action that does not count as a spell. The caller passes the names of the triggers that start and end the
    /// action. <see cref="PlayActionEnd"/> sets the end trigger only if a spell is active as well.
    /// </summary>
    public void PlaySpellRaw(string spellCmd, string spellLoopEnd, int actionSelect = 0)
    {
        if (HotFix.Replaces(75, this, spellCmd, spellLoopEnd, actionSelect))
            return;
        if (!isInited)
            return;
        animator!.SetInteger(actionSelectHash, actionSelect);
        actionTriggerEnd = Animator.StringToHash(spellLoopEnd);
        animator.SetTrigger(spellCmd);
    }

    /// <summary>Plays an attack that does not count as a spell.</summary>
    public void Attack(int actionSelect = 0)
    {
        if (HotFix.Replaces(63, this, actionSelect))
            return;
        if (!isInited)
            return;
        animator!.SetInteger(actionSelectHash, actionSelect);
        actionTriggerEnd = actionLoopEndHash[0];
        // Clear the loop flag of a previous spell: nothing would end a looping attack.
        animator.SetBool(actionLoopHash[0], false);
        animator.SetTrigger(actionCmdHash[0]);
    }

    /// <summary>Sets a trigger of the controller.</summary>
    /// <param name="actionHash">The hash of the trigger's name.</param>
    public void PlayAction(int actionHash)
    {
        if (HotFix.Replaces(76, this, actionHash))
            return;
        animator!.SetTrigger(actionHash);
    }

    /// <summary>Ends a looping spell with its closing animation.</summary>
    /// <param name="cmd">
    /// The family of the spell to end; <paramref name="index"/> must then be its variant. If empty, any current spell is ended.
    /// </param>
    public void PlayActionEnd(string cmd = "", int index = -1)
    {
        if (HotFix.Replaces(78, this, cmd, index))
            return;
        if (!isInited || !inSpell || actionIndex < 0)
            return;
        if (cmd != "" && (index == -1 || cmd != spellCmd || index != spellIndex))
            return;
        (remainingSpellTime, lastSpellUpdate) = (spellTime[actionIndex, spellIndex], CurrentTimes);
        animator!.SetTrigger(actionLoopEndHash[actionIndex]);
        // An attack may have been started during the spell.
        animator.SetTrigger(actionTriggerEnd);
        actionIndex = -1;
    }

    /// <summary>
    /// Stops the current spell immediately. If a family and a variant are given, a spell that differs in both of them is not
    /// stopped.
    /// </summary>
    public void BreakAction(string cmd = "", float transitionTime = 0f, int index = -1)
    {
        if (HotFix.Replaces(62, this, cmd, transitionTime, index))
            return;
        if (!isInited || !inSpell)
            return;
        if (cmd != "" && index != -1 && cmd != spellCmd && index != spellIndex)
            return;
        StopImmediately(transitionTime);
    }

    /// <summary>Marks the current spell as ended and removes its effects.</summary>
    public void ClearSpellState()
    {
        if (HotFix.Replaces(71, this))
            return;
        remainingSpellTime = null;
        inSpell = false;
        ResumeSpell();
        if (animator.Exists())
        {
            animator.SetBool(inSpellHash, false);
            // Clear the loop flag, because nothing would end a looping action of the same family that is not a spell.
            if (Array.IndexOf(actionCmd, spellCmd) is >= 0 and var family)
                animator.SetBool(actionLoopHash[family], false);
        }
        ClearEffects();
    }

    /// <summary>Returns whether a spell loops until it is ended.</summary>
    public bool GetLoopInfo(int index, int actionSelect)
    {
        if (HotFix.Replaces(70, out bool result, this, index, actionSelect))
            return result;
        return loopInfo[index, actionSelect];
    }

    public bool IsSpellEmpty()
    {
        if (HotFix.Replaces(77, out bool result, this))
            return result;
        return animator!.GetCurrentState(fullLayerIdx).IsName(emptyState);
    }

    /// <summary>Stops the current spell or other action.</summary>
    void StopAction()
    {
        BreakAction();
        ResetActionTriggers();
        if (IsActing)
            StopImmediately(0f);
    }

    void StopImmediately(float transitionTime)
    {
        ClearSpellState();
        ResetActionTriggers();
        JumpToState(emptyState, fullLayerIdx, transitionTime);
        JumpToState(emptyState, hitLayerIdx, transitionTime);
    }

    /// <summary>Cancels requested actions that the controller has not started yet.</summary>
    void ResetActionTriggers()
    {
        foreach (int trigger in actionCmdHash)
            animator!.ResetTrigger(trigger);
    }
}

using Engine;
using ScriptHost;

namespace VoskEngine;

// Spells: a family's trigger begins one, and a number says which variant. Some go on until they are ended.
public sealed partial class MixAnimationMecanim
{
    [NotStored]
    public bool inSpell;

    /// <summary>How long the ends of spells take, by family and variant.</summary>
    readonly float[,] spellTime = new float[actionCmd.Length, Variants];

    /// <summary>Which spells go on until they are ended.</summary>
    readonly bool[,] loopInfo = new bool[actionCmd.Length, Variants];

    /// <summary>The trigger that ends what goes on.</summary>
    int actionTriggerEnd;

    /// <summary>The family of the spell that has not been ended yet; -1 for none.</summary>
    int actionIndex = -1;
    string? spellCmd;
    int spellIndex;

    /// <summary>It plays a spell, or an action that is none.</summary>
    bool IsActing => animator!.HasState(fullLayerIdx, emptyState) && (animator.IsInTransition(fullLayerIdx) || !IsSpellEmpty());

    /// <summary>Seconds of the spell's motion that are still to come; null while that is not known.</summary>
    double? spellLeft;

    /// <summary>Up to when they have been counted. The controller's speed and its clock may change meanwhile.</summary>
    (double Scaled, double Unscaled) spellCounted;

    static (double Scaled, double Unscaled) Clocks => (Time.time, Time.unscaledTime);

    /// <param name="spellCmd">The family: "atk", "psv", "act", "utr" or "born".</param>
    /// <param name="actionSelect">The variant, 0 to 4.</param>
    public void PlaySpell(string spellCmd, int actionSelect = 1)
    {
        if (HotFix.Replaces(69, this, spellCmd, actionSelect))
            return;
        if (!isInited)
            return;
        int family = Array.IndexOf(actionCmd, spellCmd);
        if (family < 0 || actionSelect is < 0 or >= Variants)
            throw new ArgumentOutOfRangeException(
                null,
                $"there is no spell \"{spellCmd}\" {actionSelect}, only {string.Join(", ", actionCmd)}, each 0 to {Variants - 1}"
            );
        bool loops = loopInfo[family, actionSelect];
        actionTriggerEnd = actionLoopEndHash[family];
        animator!.SetInteger(actionSelectHash, actionSelect);
        actionIndex = family;
        ClearSpellState();
        TakeBackActions();
        animator.SetBool(actionLoopHash[family], loops);
        animator.ResetTrigger(actionTriggerEnd);
        animator.SetTrigger(actionCmdHash[family]);
        if (!loops)
            (spellLeft, spellCounted) = (spellTime[family, actionSelect], Clocks);
        inSpell = true;
        animator.SetBool(inSpellHash, true);
        (this.spellCmd, spellIndex) = (spellCmd, actionSelect);
    }

    /// <summary>Begins an action that does not count as a spell, by the names of its triggers.</summary>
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

    /// <summary>Attacks without a spell.</summary>
    public void Attack(int actionSelect = 0)
    {
        if (HotFix.Replaces(63, this, actionSelect))
            return;
        if (!isInited)
            return;
        animator!.SetInteger(actionSelectHash, actionSelect);
        actionTriggerEnd = actionLoopEndHash[0];
        // Whatever the spell before was like: nothing would end an attack that goes on.
        animator.SetBool(actionLoopHash[0], false);
        animator.SetTrigger(actionCmdHash[0]);
    }

    /// <param name="actionHash">Of the name of a trigger.</param>
    public void PlayAction(int actionHash)
    {
        if (HotFix.Replaces(76, this, actionHash))
            return;
        animator!.SetTrigger(actionHash);
    }

    /// <summary>Lets a spell come to its end that would go on for ever.</summary>
    /// <param name="cmd">Only this family, and of it only the variant that the index says; any spell if empty.</param>
    public void PlayActionEnd(string cmd = "", int index = -1)
    {
        if (HotFix.Replaces(78, this, cmd, index))
            return;
        if (!isInited || !inSpell || actionIndex < 0)
            return;
        if (cmd != "" && (index == -1 || cmd != spellCmd || index != spellIndex))
            return;
        (spellLeft, spellCounted) = (spellTime[actionIndex, spellIndex], Clocks);
        animator!.SetTrigger(actionLoopEndHash[actionIndex]);
        // An attack may have begun meanwhile.
        animator.SetTrigger(actionTriggerEnd);
        actionIndex = -1;
    }

    /// <summary>Stops the spell at once, unless it is of another family and another variant than these.</summary>
    public void BreakAction(string cmd = "", float transitionTime = 0f, int index = -1)
    {
        if (HotFix.Replaces(62, this, cmd, transitionTime, index))
            return;
        if (!isInited || !inSpell)
            return;
        if (cmd != "" && index != -1 && cmd != spellCmd && index != spellIndex)
            return;
        Break(transitionTime);
    }

    /// <summary>The spell is over.</summary>
    public void ClearSpellState()
    {
        if (HotFix.Replaces(71, this))
            return;
        spellLeft = null;
        inSpell = false;
        ReleaseSpell();
        if (animator.Exists())
        {
            animator.SetBool(inSpellHash, false);
            // Nothing would end an action of the same family that is no spell.
            if (Array.IndexOf(actionCmd, spellCmd) is >= 0 and var family)
                animator.SetBool(actionLoopHash[family], false);
        }
        ClearEffects();
    }

    /// <summary>Whether a spell goes on until it is ended.</summary>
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

    /// <summary>Stops whatever the character does, which need not be a spell.</summary>
    void StopActing()
    {
        BreakAction();
        TakeBackActions();
        if (IsActing)
            Break(0f);
    }

    void Break(float transitionTime)
    {
        ClearSpellState();
        TakeBackActions();
        JumpToState(emptyState, fullLayerIdx, transitionTime);
        JumpToState(emptyState, hitLayerIdx, transitionTime);
    }

    /// <summary>What the controller has not come to yet does not begin any more.</summary>
    void TakeBackActions()
    {
        foreach (int action in actionCmdHash)
            animator!.ResetTrigger(action);
    }
}

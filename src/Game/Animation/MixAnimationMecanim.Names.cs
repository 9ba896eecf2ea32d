using Engine;

namespace VoskEngine;

// The names of states, parameters and clips in the shared controller of all characters.
public sealed partial class MixAnimationMecanim
{
    public const string originalControllerPath = "Assets/Content/Actor/Animator/RoleAnimator2/RoleAnimator2.controller";

    const string emptyState = "Empty";
    const string deathAnim = "StateDie";
    const string SpellSpeedParameter = "SpellSpeed";

    /// <summary>The layer for idle states, movement and role states.</summary>
    public static int locoLayerIdx = 0;

    /// <summary>The layer for spells, which animate the whole body.</summary>
    public static int fullLayerIdx = 1;

    public static int hitLayerIdx = 2;

    static readonly int isBattleHash = Animator.StringToHash("isBattle");
    static readonly int inSpellHash = Animator.StringToHash("inSpell");
    static readonly int actionSelectHash = Animator.StringToHash("actionSelect");
    static readonly int toStateHash = Animator.StringToHash("toState");
    static readonly int toStateEndHash = Animator.StringToHash("StateLoopEnd");
    static readonly int isRunHash = Animator.StringToHash("isRun");
    static readonly int moveStateHash = Animator.StringToHash("MoveState");
    static readonly int idleStateHash = Animator.StringToHash("IdleState");
    static readonly int stateHash = Animator.StringToHash("State");
    static readonly int spellSpeedHash = Animator.StringToHash(SpellSpeedParameter);

    /// <summary>The hashes of the movement states. Index 0 is unused.</summary>
    static readonly int[] battleMoveHash = [0, .. GetHashes("Move", "Dodge", "Switch")];

    /// <summary>The hashes of the idle states. Index 0 is unused.</summary>
    static readonly int[] battleIdleHash =
    [
        0,
        .. GetHashes("BattleIdlePlane", "BattleIdleGrass", "BattleIdleFire", "BattleIdleRiver", "BattleIdleIce"),
    ];

    /// <summary>The names of the clips that the states "Hit0", "Hit1" and "Hit2" play.</summary>
    static readonly string[] hitStateAnims = ["StateHit", "StateHit1", "StateHit2"];

    // Spells are divided into families with several variants each. All tables list the families in the same order.
    const int VariantCount = 5;
    static readonly string[] actionCmd = ["atk", "psv", "act", "utr", "born"];
    static readonly int[] actionCmdHash = GetHashes(actionCmd);
    static readonly int[] actionLoopHash = GetHashes(
        "AttackLoop",
        "PassiveSpellLoop",
        "ActiveSpellLoop",
        "UtrSpellLoop",
        "BornSpellLoop"
    );
    static readonly int[] actionLoopEndHash = GetHashes(
        "AttackLoopEnd",
        "PassiveSpellLoopEnd",
        "ActiveSpellLoopEnd",
        "UtrSpellLoopEnd",
        "BornSpellLoopEnd"
    );
    static readonly string[] actionClipPrefixes = ["Atk", "Psv", "Act", "Utr", "Born"];

    /// <summary>The names of the clips that loop until the spell is ended, by family and variant.</summary>
    static readonly string[,] actionLoopAnims = GetClipNames("Loop");
    static readonly string[,] actionLoopEndAnims = GetClipNames("LoopEnd");

    static int[] GetHashes(params string[] names) => Array.ConvertAll(names, Animator.StringToHash);

    static string[,] GetClipNames(string suffix)
    {
        var names = new string[actionClipPrefixes.Length, VariantCount];
        for (int family = 0; family < actionClipPrefixes.Length; family++)
        for (int variant = 0; variant < VariantCount; variant++)
            names[family, variant] = $"{actionClipPrefixes[family]}{variant}{suffix}";
        return names;
    }
}

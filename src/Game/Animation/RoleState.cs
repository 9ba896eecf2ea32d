namespace VoskEngine;

/// <summary>The numbered states of a character, apart from idle and movement states.</summary>
public static class RoleState
{
    public const int Die = 6;

    /// <summary>Whether a state continues until it is ended, by state number.</summary>
    public static readonly Dictionary<int, bool> states = Enumerable.Range(1, 16).ToDictionary(state => state, NeedsEnd);

    static bool NeedsEnd(int state) => state is 1 or 11 or 12 or 13 or 14;
}

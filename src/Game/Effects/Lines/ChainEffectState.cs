/*
 * Phases that LineEffectHelper moves a line through.
 */
namespace VoskEngine;

public enum ChainEffectState
{
    fadeIn = 0,
    loop = 1,
    fadeOut = 2,
    /// <summary>
    /// UpdatePositions invokes the fade-out callback in this state.
    /// </summary>
    end = 4,
}

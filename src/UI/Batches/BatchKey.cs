namespace Engine.UI;

/// <summary>The state that all elements of a draw call share.</summary>
readonly record struct BatchKey(
    Material? Material,
    Texture? Texture,
    bool IsWholeTexture,
    StencilUse Stencil,
    int Layer,
    (short Layer, short Order) Sorting
);

/// <summary>
/// The use of the stencil buffer by a draw call. Pixels are drawn only where all bits of <c>Tested</c> are set. The draw call can
/// set or clear another bit.
/// </summary>
readonly record struct StencilUse(byte Tested, byte Set = 0, byte Cleared = 0);

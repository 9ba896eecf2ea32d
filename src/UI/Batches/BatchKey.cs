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
/// The use of the stencil buffer by a draw call. Pixels are drawn only where all bits of <see cref="TestedBits"/> are set. The
/// draw call can set or clear another bit.
/// </summary>
readonly record struct StencilUse(byte TestedBits, byte SetBit = 0, byte ClearedBit = 0);

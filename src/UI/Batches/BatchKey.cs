namespace Engine.UI;

/// <summary>What the elements of one draw have in common.</summary>
readonly record struct BatchKey(
    Material? Material,
    Texture? Texture,
    bool IsWhole,
    StencilUse Stencil,
    int Layer,
    (short Layer, short Order) Sorting
);

/// <summary>How a draw deals with the stencil: it shows where the bits of masks are set, and can set or clear one more.</summary>
readonly record struct StencilUse(byte Tested, byte Set = 0, byte Cleared = 0);

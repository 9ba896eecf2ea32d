/*
 * Defines the stencil settings as plain values: a StencilState for both faces, and a
 * RenderStateBlock that combines one with a reference and a mask. StateCache converts the two
 * enums to OpenGL, comparison functions by arithmetic and operations by a switch.
 */
namespace Engine.Rendering;

/// <summary>
/// The order from Never to Always must stay as in OpenGL, because StateCache calculates the OpenGL
/// value from it.
/// </summary>
public enum CompareFunction : byte
{
    Disabled = 0,
    Never = 1,
    Less = 2,
    Equal = 3,
    LessEqual = 4,
    Greater = 5,
    NotEqual = 6,
    GreaterEqual = 7,
    Always = 8,
}

public enum StencilOp : byte
{
    Keep = 0,
    Zero = 1,
    Replace = 2,
    IncrementSaturate = 3,
    DecrementSaturate = 4,
    Invert = 5,
    IncrementWrap = 6,
    DecrementWrap = 7,
}

/// <summary>The stencil test and stencil operations for front and back faces.</summary>
public record struct StencilState
{
    /// <summary>
    /// Record equality covers all fields, so a change in any of them makes StateCache send the
    /// stencil state again.
    /// </summary>
    public bool enabled;
    public byte readMask;
    public byte writeMask;
    public CompareFunction compareFunctionFront;
    public StencilOp passOperationFront;
    public StencilOp failOperationFront;
    public StencilOp zFailOperationFront;
    public CompareFunction compareFunctionBack;
    public StencilOp passOperationBack;
    public StencilOp failOperationBack;
    public StencilOp zFailOperationBack;

    /// <summary>
    /// At least one argument is needed: new StencilState() zeroes all fields instead of using these
    /// defaults.
    /// </summary>
    public StencilState(
        bool enabled = true,
        byte readMask = 255,
        byte writeMask = 255,
        CompareFunction compare = CompareFunction.Always,
        StencilOp pass = StencilOp.Keep,
        StencilOp fail = StencilOp.Keep,
        StencilOp zFail = StencilOp.Keep
    )
    {
        this.enabled = enabled;
        this.readMask = readMask;
        this.writeMask = writeMask;
        // Both faces get the same values. For two-sided stencils, change the fields of one face
        // afterwards.
        compareFunctionFront = compareFunctionBack = compare;
        passOperationFront = passOperationBack = pass;
        failOperationFront = failOperationBack = fail;
        zFailOperationFront = zFailOperationBack = zFail;
    }
}

[Flags]
public enum RenderStateMask
{
    Nothing = 0,
    Stencil = 8,
}

/// <summary>Render state that overrides the state of the shaders when renderers are drawn.</summary>
public record struct RenderStateBlock
{
    public RenderStateMask mask;
    public StencilState stencilState;
    public int stencilReference;
}

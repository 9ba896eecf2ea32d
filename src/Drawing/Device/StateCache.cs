/*
 * Compares the state wanted for a draw with a record of what the context already has, and calls
 * OpenGL only where they differ. Apply takes a whole FixedState and hands it to ApplyTargets,
 * ApplyDepth and the stencil overload, and each part is stored in current after it is sent.
 * SetDefaultState must run first in a context, directly or through Reset, because the comparisons
 * only hold while current matches the driver. EnableAllWrites changes driver and record together,
 * so a later Apply sees the difference and restores the masks. Winding order, scissor test and
 * depth bias are kept outside FixedState and have their own setters.
 */
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>Caches the fixed-function state of the OpenGL context, so that only changes reach the driver.</summary>
static class StateCache
{
    // Each thread that draws has its own context.
    [ThreadStatic]
    static FixedState current;

    /// <summary>
    /// Neither flag is part of FixedState, so Apply does not read or change them.
    /// </summary>
    static bool isScissorEnabled;
    static bool isMirrored;

    /// <summary>Gets or sets the depth bias that is added to every draw. Shadow maps use it.</summary>
    public static (float Constant, float Slope) DepthBias
    {
        get;
        set
        {
            field = value;
            // The bias only reaches OpenGL in ApplyDepth, so the next draw must apply its state
            // again even if its FixedState is unchanged.
            DrawState.Invalidate();
        }
    }

    /// <summary>Resets the cache and sets the default state in a new context.</summary>
    public static void Reset()
    {
        Bindings.Reset();
        DepthBias = default;
        // SetDefaultState sets the matching driver state but not these two flags. A stale true
        // would make the setters skip a call that the new context needs.
        isScissorEnabled = false;
        isMirrored = false;
        SetDefaultState();
    }

    /// <summary>Sets the default state in a new context.</summary>
    public static void SetDefaultState()
    {
        GL gl = Device.Gl;
        // The calls below must agree with FixedState.Default. Apply skips every value that equals
        // current, so a mismatch would stay in the driver until that value changes.
        current = FixedState.Default;
        // The front faces of meshes are clockwise.
        gl.FrontFace(FrontFaceDirection.CW);
        gl.Enable(EnableCap.CullFace);
        gl.CullFace(TriangleFace.Back);
        gl.Enable(EnableCap.DepthTest);
        gl.DepthFunc(DepthFunction.Lequal);
        gl.DepthMask(true);
        // Depth clamping is the inverse of DepthClip: disabling it means that geometry is clipped
        // at the near and far planes.
        gl.Disable(EnableCap.DepthClamp);
        gl.Disable(EnableCap.Blend);
        // One and Zero keep the source and drop the destination, which gives the same result as no
        // blending.
        gl.BlendFuncSeparate(BlendingFactor.One, BlendingFactor.Zero, BlendingFactor.One, BlendingFactor.Zero);
        gl.BlendEquation(BlendEquationModeEXT.FuncAdd);
        gl.ColorMask(true, true, true, true);
        gl.Disable(EnableCap.StencilTest);
        gl.Disable(EnableCap.PolygonOffsetFill);
        gl.Disable(EnableCap.ScissorTest);
        gl.Enable(EnableCap.FramebufferSrgb);
        gl.Enable(EnableCap.TextureCubeMapSeamless);
        // The default values of vertex channels that a mesh does not have.
        gl.VertexAttrib4(VertexChannels.Color, 1f, 1f, 1f, 1f);
        gl.VertexAttrib3(VertexChannels.Normal, 0f, 1f, 0f);
        gl.VertexAttribI4(VertexChannels.BoneIndices, 0u, 0u, 0u, 0u);
    }

    /// <summary>Gets the state that the next draw will use.</summary>
    public static ref readonly FixedState Current => ref current;

    /// <summary>Gets whether blending is enabled for the first color attachment.</summary>
    public static bool IsBlending => current.Targets[0].Blend;

    /// <summary>Gets a hash code of the state that can influence how drivers compile shaders.</summary>
    public static int StateHash
    {
        get
        {
            // Culling, depth offsets and the stencil reference are left out, so states that differ
            // only in those share a hash. HashCode uses a random seed for each process, so the
            // value must not be stored between runs.
            int hash = HashCode.Combine(current.DepthTest, current.DepthWrite, current.DepthClip, current.Stencil);
            foreach (ulong target in AsBits(current.Targets))
                hash = HashCode.Combine(hash, target);
            return hash;
        }
    }

    public static void Apply(in FixedState newState)
    {
        // The comparison covers all bytes of all attachments at once, so one changed write mask is
        // enough to call ApplyTargets.
        if (!AsBits(newState.Targets).SequenceEqual(AsBits(current.Targets)))
            ApplyTargets(newState.Targets);
        if (newState.Cull != current.Cull)
        {
            // Culling has a switch and a face in OpenGL, but CullMode combines them. The face is
            // not sent for Off, and is sent again when culling returns, because Off differs from
            // both faces.
            SetEnabled(EnableCap.CullFace, newState.Cull != CullMode.Off);
            if (newState.Cull != CullMode.Off)
                Device.Gl.CullFace(newState.Cull == CullMode.Front ? TriangleFace.Front : TriangleFace.Back);
            current.Cull = newState.Cull;
        }
        // This is called without a check here because DepthBias can change the result while
        // newState stays the same.
        ApplyDepth(newState);
        if (newState.Stencil != current.Stencil || newState.StencilReference != current.StencilReference)
        {
            // The overload reads current.Stencil to see whether the test was enabled, so current
            // may only be updated afterwards.
            Apply(newState.Stencil, newState.StencilReference);
            current.Stencil = newState.Stencil;
            current.StencilReference = newState.StencilReference;
        }
    }

    /// <summary>
    /// Enables all write masks. Must be called before clears and copies, which the masks would also restrict.
    /// </summary>
    public static void EnableAllWrites()
    {
        // The masks set below can differ from those of the last draw, so the next draw must apply
        // its state again.
        DrawState.Invalidate();
        // The masks are changed in a copy, because ApplyTargets needs the old values in current to
        // find the attachments that differ.
        TargetStates targets = current.Targets;
        for (int i = 0; i < TargetBinding.MaxColors; i++)
            targets[i].WriteMask = 15;
        // Blending is kept; only the masks change. For example, a mask of 7 becomes 15, which adds
        // alpha, while masks that are all 15 cause no call.
        if (!AsBits(targets).SequenceEqual(AsBits(current.Targets)))
            ApplyTargets(targets);
        // The assignment inside the argument updates the cache and the driver together.
        if (!current.DepthWrite)
            Device.Gl.DepthMask(current.DepthWrite = true);
        if (current.Stencil.writeMask != 255)
            Device.Gl.StencilMask(current.Stencil.writeMask = 255);
    }

    /// <summary>Selects the winding order of front faces. Mirrored objects have the opposite order.</summary>
    public static void SetMirrored(bool isEnabled)
    {
        // A mirroring transform reverses the winding on screen. Switching the front face with it
        // keeps the meaning of CullMode.
        if (isMirrored == isEnabled)
            return;
        isMirrored = isEnabled;
        Device.Gl.FrontFace(isEnabled ? FrontFaceDirection.Ccw : FrontFaceDirection.CW);
    }

    /// <summary>
    /// Only switches the test on or off. The scissor rectangle is not set here.
    /// </summary>
    public static void SetScissorEnabled(bool isEnabled)
    {
        if (isScissorEnabled == isEnabled)
            return;
        isScissorEnabled = isEnabled;
        SetEnabled(EnableCap.ScissorTest, isEnabled);
    }

    // Most draws use the same state for all attachments. Setting it takes three calls in total instead of three for each
    // attachment.
    static void ApplyTargets(in TargetStates newTargets)
    {
        GL gl = Device.Gl;
        var bits = AsBits(newTargets);
        // A negative result means that no attachment differs from the first one, so calls without
        // an index can set them all.
        if (bits.IndexOfAnyExcept(bits[0]) < 0)
        {
            TargetState common = newTargets[0];
            // These values are sent without comparing them to current, since the attachments may
            // have differed from each other before.
            SetEnabled(EnableCap.Blend, common.Blend);
            gl.BlendFuncSeparate(
                ToGl(common.Source),
                ToGl(common.Destination),
                ToGl(common.SourceAlpha),
                ToGl(common.DestinationAlpha)
            );
            gl.BlendEquationSeparate(ToGl(common.Operation), ToGl(common.OperationAlpha));
            // The mask bits are 1 for red, 2 for green, 4 for blue and 8 for alpha. A mask of 7
            // therefore writes the color and keeps the alpha.
            gl.ColorMask(
                (common.WriteMask & 1) != 0,
                (common.WriteMask & 2) != 0,
                (common.WriteMask & 4) != 0,
                (common.WriteMask & 8) != 0
            );
        }
        else
        {
            for (int i = 0; i < TargetBinding.MaxColors; i++)
                if (bits[i] != AsBits(current.Targets)[i])
                    Apply((uint)i, newTargets[i], current.Targets[i]);
        }
        // Stored last, because the loop above compares with the old values.
        current.Targets = newTargets;
    }

    static void ApplyDepth(in FixedState newState)
    {
        GL gl = Device.Gl;
        if (newState.DepthTest != current.DepthTest)
        {
            // The depth test itself stays enabled. CompareFunction.Disabled is converted to a
            // function that always passes.
            gl.DepthFunc(ToGl<DepthFunction>(newState.DepthTest));
            current.DepthTest = newState.DepthTest;
        }
        if (newState.DepthWrite != current.DepthWrite)
        {
            gl.DepthMask(newState.DepthWrite);
            current.DepthWrite = newState.DepthWrite;
        }
        if (newState.DepthClip != current.DepthClip)
        {
            SetEnabled(EnableCap.DepthClamp, !newState.DepthClip);
            current.DepthClip = newState.DepthClip;
        }
        // current stores these sums instead of the offsets of newState, so a changed bias is
        // noticed here. With an OffsetFactor of 1 and a Slope of 2, the factor sent and stored is
        // 3.
        float factor = newState.OffsetFactor + DepthBias.Slope,
            units = newState.OffsetUnits + DepthBias.Constant;
        if (factor != current.OffsetFactor || units != current.OffsetUnits)
        {
            // The offset is needed if either part is not zero, so it is only disabled when both
            // are.
            SetEnabled(EnableCap.PolygonOffsetFill, factor != 0f || units != 0f);
            gl.PolygonOffset(factor, units);
            current.OffsetFactor = factor;
            current.OffsetUnits = units;
        }
    }

    // Only change attachments that differ. As soon as a call names a single attachment, Mesa treats them as different and
    // compiles other shaders.
    static void Apply(uint i, in TargetState newState, in TargetState current)
    {
        // The parameter current hides the static field here and holds the old state of this
        // attachment only.
        GL gl = Device.Gl;
        if (newState.Blend)
            gl.Enable(EnableCap.Blend, i);
        else
            gl.Disable(EnableCap.Blend, i);
        // The four factors are set by one call, so a change in any of them sends them all.
        if (
            (newState.Source, newState.Destination, newState.SourceAlpha, newState.DestinationAlpha)
            != (current.Source, current.Destination, current.SourceAlpha, current.DestinationAlpha)
        )
            gl.BlendFuncSeparate(
                i,
                ToGl(newState.Source),
                ToGl(newState.Destination),
                ToGl(newState.SourceAlpha),
                ToGl(newState.DestinationAlpha)
            );
        if ((newState.Operation, newState.OperationAlpha) != (current.Operation, current.OperationAlpha))
            gl.BlendEquationSeparate(i, ToGl(newState.Operation), ToGl(newState.OperationAlpha));
        gl.ColorMask(
            i,
            (newState.WriteMask & 1) != 0,
            (newState.WriteMask & 2) != 0,
            (newState.WriteMask & 4) != 0,
            (newState.WriteMask & 8) != 0
        );
    }

    static void Apply(in StencilState newState, byte reference)
    {
        GL gl = Device.Gl;
        if (newState.enabled != current.Stencil.enabled)
            SetEnabled(EnableCap.StencilTest, newState.enabled);
        // Set even if the test is disabled, because the mask also restricts stencil clears and
        // EnableAllWrites relies on the cached value.
        gl.StencilMask(newState.writeMask);
        // The functions and operations have no effect without the test. Enabling it later changes
        // the state, so Apply comes back here and sends them all.
        if (!newState.enabled)
            return;
        // Both faces share the reference and the read mask, but can have different functions and
        // operations.
        gl.StencilFuncSeparate(
            TriangleFace.Front,
            ToGl<StencilFunction>(newState.compareFunctionFront),
            reference,
            newState.readMask
        );
        gl.StencilFuncSeparate(
            TriangleFace.Back,
            ToGl<StencilFunction>(newState.compareFunctionBack),
            reference,
            newState.readMask
        );
        gl.StencilOpSeparate(
            TriangleFace.Front,
            ToGl(newState.failOperationFront),
            ToGl(newState.zFailOperationFront),
            ToGl(newState.passOperationFront)
        );
        gl.StencilOpSeparate(
            TriangleFace.Back,
            ToGl(newState.failOperationBack),
            ToGl(newState.zFailOperationBack),
            ToGl(newState.passOperationBack)
        );
    }

    static void SetEnabled(EnableCap capability, bool isEnabled)
    {
        if (isEnabled)
            Device.Gl.Enable(capability);
        else
            Device.Gl.Disable(capability);
    }

    /// <summary>
    /// Gives one number per attachment, which requires that a TargetState is exactly 8 bytes. The
    /// span views the memory of the argument and is not a copy.
    /// </summary>
    static ReadOnlySpan<ulong> AsBits(in TargetStates targets) =>
        MemoryMarshal.Cast<TargetState, ulong>((ReadOnlySpan<TargetState>)targets);

    /// <summary>
    /// Converts a comparison function. OpenGL has the same order. A disabled test becomes "always", because OpenGL does not write
    /// depth without a depth test.
    /// </summary>
    static T ToGl<T>(CompareFunction function)
        where T : unmanaged, Enum
    {
        // OpenGL numbers the functions consecutively from Never to Always. LessEqual is 4 and
        // becomes Never + 3, which is Lequal; Disabled becomes Never + 7, which is Always. BitCast
        // requires that T has the size of an int.
        int value = (int)GLEnum.Never + (function == CompareFunction.Disabled ? 7 : (int)function - 1);
        return Unsafe.BitCast<int, T>(value);
    }

    /// <summary>
    /// Values without their own case, including OneMinusSrcAlpha, use the last one, so a new factor
    /// must be added here or it blends wrongly without an error.
    /// </summary>
    static BlendingFactor ToGl(BlendFactor factor) =>
        factor switch
        {
            BlendFactor.Zero => BlendingFactor.Zero,
            BlendFactor.One => BlendingFactor.One,
            BlendFactor.DstColor => BlendingFactor.DstColor,
            BlendFactor.SrcColor => BlendingFactor.SrcColor,
            BlendFactor.OneMinusDstColor => BlendingFactor.OneMinusDstColor,
            BlendFactor.SrcAlpha => BlendingFactor.SrcAlpha,
            BlendFactor.OneMinusSrcColor => BlendingFactor.OneMinusSrcColor,
            BlendFactor.DstAlpha => BlendingFactor.DstAlpha,
            BlendFactor.OneMinusDstAlpha => BlendingFactor.OneMinusDstAlpha,
            BlendFactor.SrcAlphaSaturate => BlendingFactor.SrcAlphaSaturate,
            BlendFactor.Src1Color => BlendingFactor.Src1Color,
            BlendFactor.OneMinusSrc1Color => BlendingFactor.OneMinusSrc1Color,
            _ => BlendingFactor.OneMinusSrcAlpha,
        };

    /// <summary>
    /// Max and any unlisted value share the last case.
    /// </summary>
    static BlendEquationModeEXT ToGl(BlendOperation operation) =>
        operation switch
        {
            BlendOperation.Add => BlendEquationModeEXT.FuncAdd,
            BlendOperation.Subtract => BlendEquationModeEXT.FuncSubtract,
            BlendOperation.ReverseSubtract => BlendEquationModeEXT.FuncReverseSubtract,
            BlendOperation.Min => BlendEquationModeEXT.Min,
            _ => BlendEquationModeEXT.Max,
        };

    /// <summary>
    /// The saturating operations stop at the limits of the stencil value, while the wrapping ones
    /// continue at the other end, such as from 255 to 0 with 8 bits.
    /// </summary>
    static Silk.NET.OpenGL.StencilOp ToGl(StencilOp operation) =>
        operation switch
        {
            StencilOp.Keep => Silk.NET.OpenGL.StencilOp.Keep,
            StencilOp.Zero => Silk.NET.OpenGL.StencilOp.Zero,
            StencilOp.Replace => Silk.NET.OpenGL.StencilOp.Replace,
            StencilOp.IncrementSaturate => Silk.NET.OpenGL.StencilOp.Incr,
            StencilOp.DecrementSaturate => Silk.NET.OpenGL.StencilOp.Decr,
            StencilOp.Invert => Silk.NET.OpenGL.StencilOp.Invert,
            StencilOp.IncrementWrap => Silk.NET.OpenGL.StencilOp.IncrWrap,
            _ => Silk.NET.OpenGL.StencilOp.DecrWrap,
        };
}

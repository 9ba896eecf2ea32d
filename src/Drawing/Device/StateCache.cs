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

    static bool scissor;
    static bool mirrored;

    /// <summary>Gets or sets the depth bias that is added to every draw. Shadow maps use it.</summary>
    public static (float Constant, float Slope) DepthBias
    {
        get;
        set
        {
            field = value;
            DrawState.Disturb();
        }
    }

    /// <summary>Resets the cache and sets the default state in a new context.</summary>
    public static void Reset()
    {
        Bindings.Reset();
        DepthBias = default;
        scissor = false;
        mirrored = false;
        Begin();
    }

    /// <summary>Sets the default state in a new context.</summary>
    public static void Begin()
    {
        GL gl = Device.Gl;
        current = FixedState.Default;
        // The front faces of meshes are clockwise.
        gl.FrontFace(FrontFaceDirection.CW);
        gl.Enable(EnableCap.CullFace);
        gl.CullFace(TriangleFace.Back);
        gl.Enable(EnableCap.DepthTest);
        gl.DepthFunc(DepthFunction.Lequal);
        gl.DepthMask(true);
        gl.Disable(EnableCap.DepthClamp);
        gl.Disable(EnableCap.Blend);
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
    public static bool Blends => current.Targets[0].Blend;

    /// <summary>Gets a hash code of the state that can influence how drivers compile shaders.</summary>
    public static int Form
    {
        get
        {
            int form = HashCode.Combine(current.DepthTest, current.DepthWrite, current.DepthClip, current.Stencil);
            foreach (ulong target in Bits(current.Targets))
                form = HashCode.Combine(form, target);
            return form;
        }
    }

    public static void Apply(in FixedState wanted)
    {
        if (!Bits(wanted.Targets).SequenceEqual(Bits(current.Targets)))
            ApplyTargets(wanted.Targets);
        if (wanted.Cull != current.Cull)
        {
            Switch(EnableCap.CullFace, wanted.Cull != CullMode.Off);
            if (wanted.Cull != CullMode.Off)
                Device.Gl.CullFace(wanted.Cull == CullMode.Front ? TriangleFace.Front : TriangleFace.Back);
            current.Cull = wanted.Cull;
        }
        ApplyDepth(wanted);
        if (wanted.Stencil != current.Stencil || wanted.StencilReference != current.StencilReference)
        {
            Apply(wanted.Stencil, wanted.StencilReference);
            current.Stencil = wanted.Stencil;
            current.StencilReference = wanted.StencilReference;
        }
    }

    /// <summary>Enables all write masks, because they also affect clears and copies.</summary>
    public static void AllowWrites()
    {
        DrawState.Disturb();
        TargetStates targets = current.Targets;
        for (int i = 0; i < TargetBinding.MaxColors; i++)
            targets[i].WriteMask = 15;
        if (!Bits(targets).SequenceEqual(Bits(current.Targets)))
            ApplyTargets(targets);
        if (!current.DepthWrite)
            Device.Gl.DepthMask(current.DepthWrite = true);
        if (current.Stencil.writeMask != 255)
            Device.Gl.StencilMask(current.Stencil.writeMask = 255);
    }

    /// <summary>Selects the winding order of front faces. Mirrored objects have the opposite order.</summary>
    public static void Mirror(bool on)
    {
        if (mirrored == on)
            return;
        mirrored = on;
        Device.Gl.FrontFace(on ? FrontFaceDirection.Ccw : FrontFaceDirection.CW);
    }

    public static void Scissor(bool on)
    {
        if (scissor == on)
            return;
        scissor = on;
        Switch(EnableCap.ScissorTest, on);
    }

    // Most draws use the same state for all attachments. Setting it takes three calls in total instead of three for each
    // attachment.
    static void ApplyTargets(in TargetStates wanted)
    {
        GL gl = Device.Gl;
        var bits = Bits(wanted);
        if (bits.IndexOfAnyExcept(bits[0]) < 0)
        {
            TargetState all = wanted[0];
            Switch(EnableCap.Blend, all.Blend);
            gl.BlendFuncSeparate(
                Factor(all.Source),
                Factor(all.Destination),
                Factor(all.SourceAlpha),
                Factor(all.DestinationAlpha)
            );
            gl.BlendEquationSeparate(Operation(all.Operation), Operation(all.OperationAlpha));
            gl.ColorMask((all.WriteMask & 1) != 0, (all.WriteMask & 2) != 0, (all.WriteMask & 4) != 0, (all.WriteMask & 8) != 0);
        }
        else
        {
            for (int i = 0; i < TargetBinding.MaxColors; i++)
                if (bits[i] != Bits(current.Targets)[i])
                    Apply((uint)i, wanted[i], current.Targets[i]);
        }
        current.Targets = wanted;
    }

    static void ApplyDepth(in FixedState wanted)
    {
        GL gl = Device.Gl;
        if (wanted.DepthTest != current.DepthTest)
        {
            gl.DepthFunc(Compare<DepthFunction>(wanted.DepthTest));
            current.DepthTest = wanted.DepthTest;
        }
        if (wanted.DepthWrite != current.DepthWrite)
        {
            gl.DepthMask(wanted.DepthWrite);
            current.DepthWrite = wanted.DepthWrite;
        }
        if (wanted.DepthClip != current.DepthClip)
        {
            Switch(EnableCap.DepthClamp, !wanted.DepthClip);
            current.DepthClip = wanted.DepthClip;
        }
        float factor = wanted.OffsetFactor + DepthBias.Slope,
            units = wanted.OffsetUnits + DepthBias.Constant;
        if (factor != current.OffsetFactor || units != current.OffsetUnits)
        {
            Switch(EnableCap.PolygonOffsetFill, factor != 0f || units != 0f);
            gl.PolygonOffset(factor, units);
            current.OffsetFactor = factor;
            current.OffsetUnits = units;
        }
    }

    // Only change attachments that differ. As soon as a call names a single attachment, Mesa treats them as different and
    // compiles other shaders.
    static void Apply(uint i, in TargetState wanted, in TargetState current)
    {
        GL gl = Device.Gl;
        if (wanted.Blend)
            gl.Enable(EnableCap.Blend, i);
        else
            gl.Disable(EnableCap.Blend, i);
        if (
            (wanted.Source, wanted.Destination, wanted.SourceAlpha, wanted.DestinationAlpha)
            != (current.Source, current.Destination, current.SourceAlpha, current.DestinationAlpha)
        )
            gl.BlendFuncSeparate(
                i,
                Factor(wanted.Source),
                Factor(wanted.Destination),
                Factor(wanted.SourceAlpha),
                Factor(wanted.DestinationAlpha)
            );
        if ((wanted.Operation, wanted.OperationAlpha) != (current.Operation, current.OperationAlpha))
            gl.BlendEquationSeparate(i, Operation(wanted.Operation), Operation(wanted.OperationAlpha));
        gl.ColorMask(
            i,
            (wanted.WriteMask & 1) != 0,
            (wanted.WriteMask & 2) != 0,
            (wanted.WriteMask & 4) != 0,
            (wanted.WriteMask & 8) != 0
        );
    }

    static void Apply(in StencilState wanted, byte reference)
    {
        GL gl = Device.Gl;
        if (wanted.enabled != current.Stencil.enabled)
            Switch(EnableCap.StencilTest, wanted.enabled);
        gl.StencilMask(wanted.writeMask);
        if (!wanted.enabled)
            return;
        gl.StencilFuncSeparate(
            TriangleFace.Front,
            Compare<StencilFunction>(wanted.compareFunctionFront),
            reference,
            wanted.readMask
        );
        gl.StencilFuncSeparate(
            TriangleFace.Back,
            Compare<StencilFunction>(wanted.compareFunctionBack),
            reference,
            wanted.readMask
        );
        gl.StencilOpSeparate(
            TriangleFace.Front,
            Operation(wanted.failOperationFront),
            Operation(wanted.zFailOperationFront),
            Operation(wanted.passOperationFront)
        );
        gl.StencilOpSeparate(
            TriangleFace.Back,
            Operation(wanted.failOperationBack),
            Operation(wanted.zFailOperationBack),
            Operation(wanted.passOperationBack)
        );
    }

    static void Switch(EnableCap what, bool on)
    {
        if (on)
            Device.Gl.Enable(what);
        else
            Device.Gl.Disable(what);
    }

    static ReadOnlySpan<ulong> Bits(in TargetStates targets) =>
        MemoryMarshal.Cast<TargetState, ulong>((ReadOnlySpan<TargetState>)targets);

    /// <summary>
    /// Converts a comparison function. OpenGL has the same order. A disabled test becomes "always", because OpenGL does not write
    /// depth without a depth test.
    /// </summary>
    static T Compare<T>(CompareFunction function)
        where T : unmanaged, Enum
    {
        int value = (int)GLEnum.Never + (function == CompareFunction.Disabled ? 7 : (int)function - 1);
        return Unsafe.BitCast<int, T>(value);
    }

    static BlendingFactor Factor(BlendFactor factor) =>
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

    static BlendEquationModeEXT Operation(BlendOperation operation) =>
        operation switch
        {
            BlendOperation.Add => BlendEquationModeEXT.FuncAdd,
            BlendOperation.Subtract => BlendEquationModeEXT.FuncSubtract,
            BlendOperation.ReverseSubtract => BlendEquationModeEXT.FuncReverseSubtract,
            BlendOperation.Min => BlendEquationModeEXT.Min,
            _ => BlendEquationModeEXT.Max,
        };

    static Silk.NET.OpenGL.StencilOp Operation(StencilOp operation) =>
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

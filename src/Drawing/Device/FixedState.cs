using System.Runtime.CompilerServices;

namespace Engine.Rendering;

enum BlendFactor : byte
{
    Zero = 0,
    One = 1,
    DstColor = 2,
    SrcColor = 3,
    OneMinusDstColor = 4,
    SrcAlpha = 5,
    OneMinusSrcColor = 6,
    DstAlpha = 7,
    OneMinusDstAlpha = 8,
    SrcAlphaSaturate = 9,
    OneMinusSrcAlpha = 10,

    // The second color output of the fragment shader, "layout(location = 0, index = 1)".
    Src1Color = 11,
    OneMinusSrc1Color = 12,
}

enum BlendOperation : byte
{
    Add = 0,
    Subtract = 1,
    ReverseSubtract = 2,
    Min = 3,
    Max = 4,
}

enum CullMode : byte
{
    Off = 0,
    Front = 1,
    Back = 2,
}

/// <summary>
/// The blend state and write mask of a color attachment. The struct has exactly eight bytes, so that two states can be compared
/// as one number.
/// </summary>
record struct TargetState
{
    public BlendFactor Source,
        Destination,
        SourceAlpha,
        DestinationAlpha;
    public BlendOperation Operation,
        OperationAlpha;

    /// <summary>Bit 0 enables red, bit 1 green, bit 2 blue and bit 3 alpha.</summary>
    public byte WriteMask;
    public bool Blend;
}

[InlineArray(TargetBinding.MaxColors)]
struct TargetStates
{
    TargetState first;
}

/// <summary>The fixed-function state of a draw.</summary>
struct FixedState
{
    public TargetStates Targets;
    public CullMode Cull;
    public CompareFunction DepthTest;
    public bool DepthWrite;

    /// <summary>
    /// Whether fragments outside of the near and far planes are clipped. Otherwise their depth is clamped to that of the plane.
    /// </summary>
    public bool DepthClip;
    public float OffsetFactor;
    public float OffsetUnits;
    public StencilState Stencil;
    public byte StencilReference;

    public static FixedState Default
    {
        get
        {
            var state = new FixedState
            {
                Cull = CullMode.Back,
                DepthTest = CompareFunction.LessEqual,
                DepthWrite = true,
                DepthClip = true,
                Stencil = new(enabled: false),
            };
            for (int i = 0; i < TargetBinding.MaxColors; i++)
                state.Targets[i] = new()
                {
                    Source = BlendFactor.One,
                    SourceAlpha = BlendFactor.One,
                    WriteMask = 15,
                };
            return state;
        }
    }
}

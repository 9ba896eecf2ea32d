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

    // The colour that the fragment shader puts out as "layout(location = 0, index = 1)".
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

/// <summary>How one colour attachment takes what is drawn: exactly eight bytes, compared as one number.</summary>
record struct TargetState
{
    public BlendFactor Source,
        Destination,
        SourceAlpha,
        DestinationAlpha;
    public BlendOperation Operation,
        OperationAlpha;

    /// <summary>Red, green, blue and alpha from the lowest bit on.</summary>
    public byte WriteMask;
    public bool Blend;
}

[InlineArray(TargetBinding.MaxColors)]
struct TargetStates
{
    TargetState first;
}

/// <summary>Everything that the device does to a draw outside of its programs.</summary>
struct FixedState
{
    public TargetStates Targets;
    public CullMode Cull;
    public CompareFunction DepthTest;
    public bool DepthWrite;

    /// <summary>Off keeps what lies before the near or behind the far plane, at the depth of that plane.</summary>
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

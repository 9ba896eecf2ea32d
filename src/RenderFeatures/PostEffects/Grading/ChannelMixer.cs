/*
 * Holds a 3x3 matrix of percentages, one row per output channel, which GradingParameters and
 * GradingValues divide by 100 for the shader. The defaults form the identity matrix, and IsActive
 * reports any departure from it.
 */
using NimbraRenderer;

namespace Engine.Rendering;

/// <summary>
/// Volume settings that mix the color channels. Each value is the percentage of an input channel in an output channel.
/// </summary>
[ScriptApi]
public sealed class ChannelMixer : NBRPVolumeData
{
    /// <summary>
    /// If redOutGreenIn is 50, half of the green input is added to red. Negative values subtract.
    /// </summary>
    public ClampedFloatParameter redOutRedIn = new(100f, -200f, 200f);
    public ClampedFloatParameter redOutGreenIn = new(0f, -200f, 200f);
    public ClampedFloatParameter redOutBlueIn = new(0f, -200f, 200f);
    public ClampedFloatParameter greenOutRedIn = new(0f, -200f, 200f);
    public ClampedFloatParameter greenOutGreenIn = new(100f, -200f, 200f);
    public ClampedFloatParameter greenOutBlueIn = new(0f, -200f, 200f);
    public ClampedFloatParameter blueOutRedIn = new(0f, -200f, 200f);
    public ClampedFloatParameter blueOutGreenIn = new(0f, -200f, 200f);
    public ClampedFloatParameter blueOutBlueIn = new(100f, -200f, 200f);

    /// <summary>
    /// The numbers compared here must match the defaults of the fields.
    /// </summary>
    public override bool IsActive() =>
        redOutRedIn.value != 100f
        || redOutGreenIn.value != 0f
        || redOutBlueIn.value != 0f
        || greenOutRedIn.value != 0f
        || greenOutGreenIn.value != 100f
        || greenOutBlueIn.value != 0f
        || blueOutRedIn.value != 0f
        || blueOutGreenIn.value != 0f
        || blueOutBlueIn.value != 100f;

    public override bool IsTileCompatible() => true;
}

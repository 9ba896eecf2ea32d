namespace Engine.Rendering;

/// <summary>
/// The content of a material's uniform block. The values are packed after each change and uploaded once per frame.
/// </summary>
sealed class MaterialBlock
{
    MaterialLayout? layout;
    byte[] packed = [];
    int valuesVersion = -1;
    int globalsVersion = -1;
    long frame = -1;
    uint buffer;
    int offset;

    public void Bind(MaterialLayout wanted, PropertySheet values)
    {
        if (valuesVersion != values.Version || globalsVersion != Globals.PropertyVersion || layout != wanted)
        {
            if (layout != wanted)
                packed = new byte[wanted.Bytes];
            wanted.Pack(packed, null, values);
            layout = wanted;
            valuesVersion = values.Version;
            globalsVersion = Globals.PropertyVersion;
            frame = -1;
        }
        if (frame != Device.FrameNumber)
        {
            packed.CopyTo(Allocate(packed.Length, out buffer, out offset));
            frame = Device.FrameNumber;
        }
        Bindings.Uniforms(MaterialLayout.Binding, buffer, offset, packed.Length);
    }

    /// <summary>Binds a uniform block for a single draw whose property block overrides some of the values.</summary>
    public static void Bind(MaterialLayout layout, PropertySheet block, PropertySheet values)
    {
        var target = Allocate(layout.Bytes, out uint buffer, out int offset);
        layout.Pack(target, block, values);
        Bindings.Uniforms(MaterialLayout.Binding, buffer, offset, layout.Bytes);
    }

    static unsafe Span<byte> Allocate(int bytes, out uint buffer, out int offset)
    {
        byte* memory = Streams.Uniforms.Allocate(bytes, DeviceLimits.UniformAlignment, out offset);
        buffer = Streams.Uniforms.Buffer;
        return new(memory, bytes);
    }
}

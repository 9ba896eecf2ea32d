namespace Engine.Rendering;

/// <summary>
/// The content of a material's uniform block. The values are packed after each change and uploaded once per frame.
/// </summary>
sealed class MaterialBlock
{
    MaterialLayout? layout;
    byte[] data = [];
    int valuesVersion = -1;
    int globalsVersion = -1;
    long frame = -1;
    uint buffer;
    int offset;

    public void Bind(MaterialLayout newLayout, PropertySheet values)
    {
        if (valuesVersion != values.Version || globalsVersion != Globals.PropertyVersion || layout != newLayout)
        {
            if (layout != newLayout)
                data = new byte[newLayout.Size];
            newLayout.Pack(data, null, values);
            layout = newLayout;
            valuesVersion = values.Version;
            globalsVersion = Globals.PropertyVersion;
            frame = -1;
        }
        if (frame != Device.FrameNumber)
        {
            data.CopyTo(Allocate(data.Length, out buffer, out offset));
            frame = Device.FrameNumber;
        }
        Bindings.BindUniforms(MaterialLayout.Binding, buffer, offset, data.Length);
    }

    /// <summary>Binds a uniform block for a single draw whose property block overrides some of the values.</summary>
    public static void Bind(MaterialLayout layout, PropertySheet block, PropertySheet values)
    {
        var target = Allocate(layout.Size, out uint buffer, out int offset);
        layout.Pack(target, block, values);
        Bindings.BindUniforms(MaterialLayout.Binding, buffer, offset, layout.Size);
    }

    static unsafe Span<byte> Allocate(int size, out uint buffer, out int offset)
    {
        byte* memory = Streams.Uniforms.Allocate(size, DeviceLimits.UniformAlignment, out offset);
        buffer = Streams.Uniforms.Buffer;
        return new(memory, size);
    }
}

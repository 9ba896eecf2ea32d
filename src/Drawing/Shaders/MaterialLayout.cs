using System.Text;

namespace Engine.Rendering;

/// <summary>
/// The layout of the uniform block that contains the numeric properties of a shader. Values are taken from the property block,
/// the material, the global values or the declared defaults, in this order.
/// </summary>
sealed class MaterialLayout
{
    readonly record struct Entry(int Property, int Offset, UniformShape Shape, ValueKind Kind, uint[] Default, bool IsColor);

    public const string BlockName = "MaterialValues";

    /// <summary>The uniform buffer binding that all programs use for the block.</summary>
    public const int Binding = 0;

    readonly List<Entry> entries = [];

    public MaterialLayout(List<ShaderProperty> properties)
    {
        var glsl = new StringBuilder();
        foreach (ShaderProperty property in properties)
        {
            switch (property.Type)
            {
                case PropertyType.Float:
                    Add(glsl, property, "float", ValueKind.Float, new(UniformNumber.Float, 1, 1, 1, 4, 4));
                    break;
                case PropertyType.Int:
                    Add(glsl, property, "int", ValueKind.Float, new(UniformNumber.Int, 1, 1, 1, 4, 4));
                    break;
                case PropertyType.Color or PropertyType.Vector:
                    Add(glsl, property, "vec4", ValueKind.Vector, new(UniformNumber.Float, 4, 1, 1, 16, 16));
                    break;
                case PropertyType.Matrix:
                    Add(glsl, property, "mat4", ValueKind.Matrix, new(UniformNumber.Float, 4, 4, 1, 64, 16));
                    break;
            }
        }
        Glsl = entries.Count == 0 ? "" : $"layout(std140) uniform {BlockName} {{\n{glsl}}};\n";
        Bytes = (Bytes + 15) & ~15;
    }

    public int Bytes { get; private set; }

    /// <summary>Gets the GLSL declaration of the block.</summary>
    public string Glsl { get; }

    public void Pack(Span<byte> target, PropertySheet? block, PropertySheet material)
    {
        foreach (Entry entry in entries)
        {
            var place = target[entry.Offset..];
            if (!PropertyLookup.Number(entry.Property, block, material, out var kind, out var value))
            {
                kind = entry.Kind;
                value = entry.Default;
            }
            entry.Shape.Write(place, kind, value);
            if (!entry.IsColor)
                continue;
            ref Color color = ref System.Runtime.InteropServices.MemoryMarshal.AsRef<Color>(place);
            color = color.linear;
        }
    }

    void Add(StringBuilder glsl, ShaderProperty property, string type, ValueKind kind, UniformShape shape)
    {
        int alignment = shape.Rows == 1 ? 4 : 16;
        int offset = (Bytes + alignment - 1) / alignment * alignment;
        uint[] numbers = [.. property.Default.Select(BitConverter.SingleToUInt32Bits)];
        entries.Add(new(property.Id, offset, shape, kind, numbers, property.Type == PropertyType.Color));
        Globals.Watch(property.Id, GlobalUse.Property);
        glsl.Append(type).Append(' ').Append(property.Name).Append(";\n");
        Bytes = offset + shape.Bytes;
    }
}

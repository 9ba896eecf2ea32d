/*
 * Assigns each numeric shader property a byte offset in a std140 uniform block and writes the
 * values of a material into that layout. The constructor builds the entries and the matching GLSL
 * declaration in one pass, so both have the same order. Pack then fills a buffer from the entries.
 */
using System.Text;

namespace Engine.Rendering;

/// <summary>
/// The layout of the uniform block that contains the numeric properties of a shader. Values are taken from the property block,
/// the material, the global values or the declared defaults, in this order.
/// </summary>
sealed class MaterialLayout
{
    readonly record struct Entry(int Property, int Offset, UniformLayout Layout, ValueKind Kind, uint[] Default, bool IsColor);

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
                    Add(glsl, property, "float", ValueKind.Float, new(UniformNumberType.Float, 1, 1, 1, 4, 4));
                    break;
                case PropertyType.Int:
                    // Defaults are stored as float bits for ints too, so the fallback kind is
                    // Float although the GLSL type is int.
                    Add(glsl, property, "int", ValueKind.Float, new(UniformNumberType.Int, 1, 1, 1, 4, 4));
                    break;
                case PropertyType.Color or PropertyType.Vector:
                    Add(glsl, property, "vec4", ValueKind.Vector, new(UniformNumberType.Float, 4, 1, 1, 16, 16));
                    break;
                case PropertyType.Matrix:
                    Add(glsl, property, "mat4", ValueKind.Matrix, new(UniformNumberType.Float, 4, 4, 1, 64, 16));
                    break;
            }
        }
        Glsl = entries.Count == 0 ? "" : $"layout(std140) uniform {BlockName} {{\n{glsl}}};\n";
        // Until here, Size is the end of the last entry. Rounding up to 16 turns 20 into 32 and
        // leaves 0 at 0.
        Size = (Size + 15) & ~15;
    }

    public int Size { get; private set; }

    /// <summary>Gets the GLSL declaration of the block.</summary>
    public string Glsl { get; }

    /// <summary>
    /// The target must hold at least Size bytes from the start of the block.
    /// </summary>
    public void Pack(Span<byte> target, PropertySheet? block, PropertySheet material)
    {
        foreach (Entry entry in entries)
        {
            var destination = target[entry.Offset..];
            if (!PropertyLookup.TryGetNumber(entry.Property, block, material, out var kind, out var value))
            {
                kind = entry.Kind;
                value = entry.Default;
            }
            entry.Layout.Write(destination, kind, value);
            if (!entry.IsColor)
                continue;
            // Colors are converted in place after writing, so the conversion applies wherever the
            // value came from, including the default.
            ref Color color = ref System.Runtime.InteropServices.MemoryMarshal.AsRef<Color>(destination);
            color = color.linear;
        }
    }

    void Add(StringBuilder glsl, ShaderProperty property, string type, ValueKind kind, UniformLayout layout)
    {
        int alignment = layout.Rows == 1 ? 4 : 16;
        // Rounds up to the next multiple of the alignment, as std140 requires. A vec4 after a
        // single float goes from 4 to (4 + 15) / 16 * 16 = 16, and Size becomes 32.
        int offset = (Size + alignment - 1) / alignment * alignment;
        uint[] defaultValue = [.. property.Default.Select(BitConverter.SingleToUInt32Bits)];
        entries.Add(new(property.Id, offset, layout, kind, defaultValue, property.Type == PropertyType.Color));
        Globals.AddUse(property.Id, GlobalUse.Property);
        glsl.Append(type).Append(' ').Append(property.Name).Append(";\n");
        Size = offset + layout.Size;
    }
}

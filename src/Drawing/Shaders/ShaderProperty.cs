/*
 * Turns a declaration such as "color tint = 1, 0, 0" into a record with the property's type,
 * default value and ID. Parse splits the text into type, name and value and then takes one of two
 * routes: texture types, recognized by GetSamplerType, keep the name of a default texture, while
 * the other types get an array of floats with a fixed length. Bad input ends in a ShaderException
 * with the file and line of the declaration.
 */
namespace Engine.Rendering;

enum PropertyType
{
    Float,
    Int,

    /// <summary>A color in sRGB, which shaders receive in linear color space.</summary>
    Color,
    Vector,
    Matrix,
    Texture,
}

/// <summary>A property that a shader declares for its materials.</summary>
/// <param name="Default">The components of the default value. Empty for textures.</param>
/// <param name="Texture">For textures, the GLSL sampler type and the name of the default texture.</param>
sealed record ShaderProperty(string Name, PropertyType Type, float[] Default, (string Sampler, string Default) Texture = default)
{
    /// <summary>
    /// Computed once from the constructor's Name, so a copy made by a with expression that changes
    /// Name keeps the old Id.
    /// </summary>
    public int Id { get; } = Shader.PropertyToID(Name);

    public static ShaderProperty Parse(SourceLine line, string text)
    {
        // Only the first '=' separates. Without one, the value is empty and the type's own default
        // applies.
        string[] declarationAndValue = text.Split('=', 2, StringSplitOptions.TrimEntries);
        string[] words = declarationAndValue[0].Split(' ', StringSplitOptions.RemoveEmptyEntries);
        if (words.Length != 2)
            throw line.Error("A property must have the form: type name = value.");
        string value = declarationAndValue.Length > 1 ? declarationAndValue[1] : "";
        if (GetSamplerType(words[0]) is { } sampler)
        {
            if (value is not ("" or "white" or "black" or "gray" or "normal" or "clear" or "colors" or "values"))
                throw line.Error($"The default texture \"{value}\" does not exist.");
            return new(words[1], PropertyType.Texture, [], (sampler, value));
        }
        var (type, count) = words[0] switch
        {
            "float" => (PropertyType.Float, 1),
            "int" => (PropertyType.Int, 1),
            "color" => (PropertyType.Color, 4),
            "vector" => (PropertyType.Vector, 4),
            "matrix" => (PropertyType.Matrix, 16),
            _ => throw line.Error($"The property type \"{words[0]}\" does not exist."),
        };
        // Components that are not given stay 0: "vector offset = 1, 2" becomes 1, 2, 0, 0.
        var numbers = new float[count];
        string[] components = value.Split([' ', ','], StringSplitOptions.RemoveEmptyEntries);
        if (components.Length > count)
            throw line.Error($"The type {words[0]} has at most {count} numbers.");
        for (int i = 0; i < components.Length; i++)
            if (!float.TryParse(components[i], System.Globalization.CultureInfo.InvariantCulture, out numbers[i]))
                throw line.Error($"\"{components[i]}\" is not a number.");
        // Indices 0, 5, 10 and 15 are the diagonal of a 4x4 matrix, so a matrix without a value
        // becomes the identity. Once a single number is given, the rest stay 0.
        if (type == PropertyType.Matrix && components.Length == 0)
            numbers[0] = numbers[5] = numbers[10] = numbers[15] = 1f;
        return new(words[1], type, numbers);
    }

    /// <summary>
    /// Null is no error here; it sends Parse on to the numeric types.
    /// </summary>
    static string? GetSamplerType(string type) =>
        type switch
        {
            "texture2D" => "sampler2D",
            "texture3D" => "sampler3D",
            "textureCube" => "samplerCube",
            "texture2DArray" => "sampler2DArray",
            "shadow2D" => "sampler2DShadow",
            _ => null,
        };
}

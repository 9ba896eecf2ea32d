namespace Engine.Rendering;

delegate void StateSetter(ref FixedState state, float value);

/// <summary>The fixed-function state of a pass. Parts of it can depend on material properties.</summary>
sealed class PassState
{
    readonly List<(int Property, StateSetter Set, float Default)> propertySettings = [];
    FixedState state = FixedState.Default;

    /// <summary>Gets the state if it does not depend on properties.</summary>
    public ref readonly FixedState FixedState => ref state;

    public bool DependsOnProperties => propertySettings.Count > 0;

    /// <summary>Sets a part of the state to a named or numeric value, or binds it to a material property.</summary>
    public void Set<T>(SourceLine line, string word, StateSetter set)
        where T : struct, Enum
    {
        if (Enum.TryParse(word, ignoreCase: true, out T value))
            set(ref state, Convert.ToInt32(value));
        else
            Set(line, word, set);
    }

    public void Set(SourceLine line, string word, StateSetter set)
    {
        if (float.TryParse(word, System.Globalization.CultureInfo.InvariantCulture, out float number))
            set(ref state, number);
        else if (word.StartsWith('_'))
            propertySettings.Add((Shader.PropertyToID(word), set, 0f));
        else
            throw line.Error($"Unknown state \"{word}\".");
    }

    /// <summary>
    /// Sets the defaults of properties that the state depends on. Must be called when the whole shader has been parsed.
    /// </summary>
    public void SetDefaults(List<ShaderProperty> properties)
    {
        for (int i = 0; i < propertySettings.Count; i++)
            if (properties.Find(property => property.Id == propertySettings[i].Property) is { Default: [var value, ..] })
                propertySettings[i] = propertySettings[i] with { Default = value };
    }

    public FixedState Evaluate(PropertySheet? block, PropertySheet material)
    {
        FixedState result = state;
        foreach (var (property, set, defaultValue) in propertySettings)
        {
            if (!PropertyLookup.TryGetNumber(property, block, material, out var kind, out var value))
                set(ref result, defaultValue);
            else
                set(ref result, kind == ValueKind.Int ? (int)value[0] : BitConverter.UInt32BitsToSingle(value[0]));
        }
        return result;
    }
}

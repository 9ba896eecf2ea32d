namespace Engine;

/// <summary>Loads a type of asset files. Implementations are registered with <see cref="FeatureAttribute"/>.</summary>
public interface IAssetFormat
{
    /// <summary>Gets the file name extensions of the format, including the dot.</summary>
    string[] Extensions { get; }

    /// <summary>
    /// Creates an asset from the content of its file. Returns null if the file contains no asset of the requested type.
    /// </summary>
    Object? Load(string path, ReadOnlyMemory<byte> content, Type type);
}

/// <summary>
/// Implemented by assets that consist of more than stored fields, such as textures, and therefore have a special file format.
/// </summary>
public interface ICustomFileFormat
{
    /// <summary>Returns the content of the asset's file.</summary>
    byte[] Write();

    /// <summary>Returns a copy of the asset.</summary>
    Object Copy();
}

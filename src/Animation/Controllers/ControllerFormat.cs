using Engine;
using Engine.Animation;

[assembly: Feature(typeof(ControllerFormat))]

namespace Engine.Animation;

/// <summary>
/// Loads controllers from files with the extension ".controller". The content is the same as in the JSON files of other assets.
/// </summary>
sealed class ControllerFormat : IAssetFormat
{
    public string[] Extensions => [".controller"];

    public Object? Load(string path, ReadOnlyMemory<byte> content, Type type) => StoredFile.LoadAsset(path, content, type);
}

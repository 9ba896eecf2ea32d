using Engine;
using Engine.Animation;

[assembly: Feature(typeof(ControllerFormat))]

namespace Engine.Animation;

/// <summary>Controllers whose files say what they are by their names. The content is that of any other asset.</summary>
sealed class ControllerFormat : IAssetFormat
{
    public string[] Extensions => [".controller"];

    public Object? Load(string path, ReadOnlyMemory<byte> content, Type type) => StoredFile.LoadAsset(path, content, type);
}

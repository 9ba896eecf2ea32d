using System.Text;
using Engine;

[assembly: Feature(typeof(TextFormat))]

namespace Engine;

/// <summary>The unprocessed content of a file, as text or bytes.</summary>
[ScriptApi]
public sealed class TextAsset : Object
{
    TextAsset(byte[] bytes) => this.bytes = bytes;

    public byte[] bytes { get; }

    /// <summary>Gets the content, decoded as UTF-8.</summary>
    public string text => field ??= new StreamReader(new MemoryStream(bytes), Encoding.UTF8).ReadToEnd();

    internal static Object? Load(string path, ReadOnlyMemory<byte> content, Type type) =>
        type.IsAssignableFrom(typeof(TextAsset)) ? new TextAsset(content.ToArray()) : null;
}

sealed class TextFormat : IAssetFormat
{
    public string[] Extensions => [".txt", ".py", ".bytes"];

    public Object? Load(string path, ReadOnlyMemory<byte> content, Type type) => TextAsset.Load(path, content, type);
}

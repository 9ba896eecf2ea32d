namespace Tests;

/// <summary>A temporary directory that is deleted when the instance is disposed.</summary>
/// <param name="name">The prefix of the directory name.</param>
public sealed class TempDirectory(string name = "test-") : IDisposable
{
    public string Path { get; } = Directory.CreateTempSubdirectory(name).FullName;

    public string this[string name] => System.IO.Path.Combine(Path, name);

    /// <summary>Writes a file, with its parent directories, and returns its path.</summary>
    public string WriteFile(string name, ReadOnlySpan<byte> content)
    {
        Directory.CreateDirectory(System.IO.Path.GetDirectoryName(this[name])!);
        System.IO.File.WriteAllBytes(this[name], content);
        return this[name];
    }

    public void Dispose() => Directory.Delete(Path, recursive: true);
}
